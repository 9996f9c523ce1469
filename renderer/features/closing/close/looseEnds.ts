import type { LedgerPeriod } from '../../../../shared/contracts/requests/period.ts'
import { getPeriodDateRange } from '../../../../shared/periods.ts'
import { POSTED } from '../../../../shared/vouchers/voucherStatus.ts'
import type { LedgerRow } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { listUncarriedAmounts, type UncarriedAmount } from './uncarriedAmounts.ts'

/** What a close would leave unfinished in its month. None of it holds the close up. */
export interface LooseEnds {
  uncarried: UncarriedAmount[]
  unpostedCount: number
}

/**
 * Reads them from the books as they are now. Null when there are none, and when the month still waits for its
 * carry-forward: then the close is refused, and says so itself.
 */
export async function readLooseEnds(ledger: LedgerRow, period: string): Promise<LooseEnds | null> {
  const days = getPeriodDateRange(period)
  if (!days) return null
  const ledgerId = ledger.id
  const [balances, subjects, status] = await Promise.all([
    bridge.api.book.subjectBalances({ ledgerId, startDate: days.min, endDate: days.max }),
    bridge.api.subject.list(ledgerId),
    bridge.api.period.status(ledgerId, period),
  ])
  const uncarried = listUncarriedAmounts(balances, subjects, ledger.standard_type)
  const unpostedCount = status.pending_audit_vouchers.length + status.pending_bookkeep_vouchers.length
  if (uncarried.length === 0 && unpostedCount === 0) return null
  return (await isCarryForwardDone({ ledgerId, period })) ? { uncarried, unpostedCount } : null
}

async function isCarryForwardDone(month: LedgerPeriod): Promise<boolean> {
  const { required, existingVouchers } = await bridge.api.carryForward.preview(month)
  return !required || existingVouchers.some(({ status }) => status === POSTED)
}
