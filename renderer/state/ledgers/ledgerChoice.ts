import { isPositiveInteger } from '../../../shared/isPositiveInteger.ts'
import type { LedgerRow } from './ledgerStore.ts'

/** The ledger to open: the preferred one, else the newest that the user can see. */
export function pickInitialLedger(ledgers: LedgerRow[], preferredId: number | null): LedgerRow | null {
  return ledgers.find((ledger) => ledger.id === preferredId) ?? ledgers[0] ?? null
}

/** The ledger that stays or becomes current when a fresh list arrives: the one in work wins over the preference. */
export function resolveCurrentLedger(
  ledgers: LedgerRow[],
  currentId: number | null,
  preferredId: number | null,
): LedgerRow | null {
  return ledgers.find((ledger) => ledger.id === currentId) ?? pickInitialLedger(ledgers, preferredId)
}

/** Reads the preference `default_ledger_id`, a text; null is no preference. */
export function preferredLedgerId(preference: string | undefined): number | null {
  const id = Number(preference ?? '')
  return isPositiveInteger(id) ? id : null
}

/** How a ledger stands in a list to choose from: "示例公司（企业）". */
export function describeLedger({ name, standard_type }: LedgerRow): string {
  return `${name}（${standard_type === 'npo' ? '民非' : '企业'}）`
}
