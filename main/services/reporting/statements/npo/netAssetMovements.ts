import type { DatabaseSync } from 'node:sqlite'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import type { MonthRange } from '../basis/monthRange.ts'
import { readSingleVouchers, type SingleVoucher } from '../basis/singleVouchers.ts'
import { type AmountPair, sumGains, sumPairs } from './amountPair.ts'
import {
  ADJUSTMENT_ROOT,
  type NgoRestrictionResolver,
  RESTRICTED_ROOT,
  UNRESTRICTED_ROOT,
} from './ngoRestriction.ts'

/** What changed the two classes of net assets apart from income and expenses. */
export interface NetAssetMovements {
  restrictedToUnrestricted: AmountPair
  unrestrictedToRestricted: AmountPair
  priorAdjustments: AmountPair
}

const TOUCHES_NET_ASSETS = `EXISTS (SELECT 1 FROM voucher_entries WHERE voucher_id = voucher.id
  AND substr(subject_code, 1, 4) IN ('${UNRESTRICTED_ROOT}', '${RESTRICTED_ROOT}', '${ADJUSTMENT_ROOT}'))`

/** Only the whole voucher tells a transfer from a direct booking, and a correction from its closing. */
export function listNetAssetVouchers(
  db: DatabaseSync,
  search: { ledgerId: number; range: MonthRange; includeUnpostedVouchers: boolean },
): SingleVoucher[] {
  return [...readSingleVouchers(db, { ...search, condition: TOUCHES_NET_ASSETS })]
}

export function sumNetAssetMovements(
  vouchers: readonly SingleVoucher[],
  isRestricted: NgoRestrictionResolver,
): NetAssetMovements {
  const adjustments: AmountPair[] = []
  let [releasedCents, restrictedCents] = [0n, 0n]
  for (const voucher of vouchers) {
    const entriesUnder = (...roots: string[]) =>
      voucher.entries.filter(({ code }) => roots.includes(getRootCode(code)))
    const [adjusting, direct] = [
      entriesUnder(ADJUSTMENT_ROOT),
      entriesUnder(UNRESTRICTED_ROOT, RESTRICTED_ROOT),
    ]
    const adjustment = sumGains(adjusting, isRestricted)
    const change = sumGains(direct, (code) => code.startsWith(RESTRICTED_ROOT))
    if (direct.length === 0) {
      adjustments.push(adjustment)
    } else if (adjusting.length === 0) {
      releasedCents += getTransfer({ gainedCents: change.unrestricted, lostCents: -change.restricted })
      restrictedCents += getTransfer({ gainedCents: change.restricted, lostCents: -change.unrestricted })
    } else {
      // It may only move a correction, which has counted already, into the net assets of its own class.
      const rest = sumPairs([adjustment, change])
      const isMixed = adjusting.length + direct.length < voucher.entries.length
      if (isMixed || rest.unrestricted !== 0n || rest.restricted !== 0n) {
        throw new Error(
          `凭证 ${voucher.id}（${voucher.date}）的以前年度调整与净资产分录无法可靠分解，请核实混合业务或跨性质结转`,
        )
      }
    }
  }
  return {
    restrictedToUnrestricted: { unrestricted: releasedCents, restricted: -releasedCents },
    unrestrictedToRestricted: { unrestricted: -restrictedCents, restricted: restrictedCents },
    priorAdjustments: sumPairs(adjustments),
  }
}

/** As much as one class gained and the other lost. */
function getTransfer({ gainedCents, lostCents }: { gainedCents: bigint; lostCents: bigint }): bigint {
  const smaller = gainedCents < lostCents ? gainedCents : lostCents
  return smaller > 0n ? smaller : 0n
}
