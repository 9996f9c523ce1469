import { sumAmounts } from '../../../../../shared/money.ts'
import type { NgoRestrictionResolver } from './ngoRestriction.ts'

/** An amount in cents, split between the two classes of net assets. */
export interface AmountPair {
  unrestricted: bigint
  restricted: bigint
}

/** What amounts of debit less credit add to the net assets of each class. */
export function sumGains(
  amounts: readonly { code: string; netCents: bigint }[],
  isRestricted: NgoRestrictionResolver,
): AmountPair {
  const gains = { unrestricted: 0n, restricted: 0n }
  for (const { code, netCents } of amounts)
    gains[isRestricted(code) ? 'restricted' : 'unrestricted'] -= netCents
  return gains
}

export function sumPairs(pairs: readonly AmountPair[]): AmountPair {
  return {
    unrestricted: sumAmounts(pairs.map(({ unrestricted }) => unrestricted)),
    restricted: sumAmounts(pairs.map(({ restricted }) => restricted)),
  }
}

export function negatePair({ unrestricted, restricted }: AmountPair): AmountPair {
  return { unrestricted: -unrestricted, restricted: -restricted }
}

export function getPairTotal({ unrestricted, restricted }: AmountPair): bigint {
  return unrestricted + restricted
}
