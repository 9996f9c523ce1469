import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod, PeriodCloseResult } from '../../../shared/contracts/requests/period.ts'
import { parsePeriod } from '../../../shared/periods.ts'
import { moveCurrentPeriod } from '../ledgers/currentPeriod.ts'
import { ensurePeriodRow } from '../ledgers/periodRow.ts'
import { assertPeriodReopenAllowed, getNextPeriod } from '../ledgers/periodState.ts'
import { withLaterJanuariesFollowing } from './laterJanuaries.ts'
import { assertPLCarryForwardCompleted } from './plCarryForward.ts'
import { carryForwardYear } from './yearEndCarry.ts'

// These run inside the caller's write transaction: a refusal leaves nothing behind.

/**
 * Closes any month whose result is carried forward, whatever else waits in it or before it, and moves the ledger
 * on unless it is further already. A December opens the next year as it turns from open to closed.
 */
export function closePeriod(
  db: DatabaseSync,
  { ledgerId, period }: LedgerPeriod,
): PeriodCloseResult & { hasChanged: boolean } {
  const { year, month } = parsePeriod(period)
  const nextPeriod = getNextPeriod(period)
  assertPLCarryForwardCompleted(db, { ledgerId, period })
  ensurePeriodRow(db, ledgerId, period)
  const isNextNew = ensurePeriodRow(db, ledgerId, nextPeriod)
  const closed = db
    .prepare(
      `UPDATE periods SET is_closed = 1, closed_at = datetime('now')
       WHERE ledger_id = ? AND period = ? AND is_closed <> 1`,
    )
    .run(ledgerId, period)
  const carriedForward = closed.changes > 0 && month === 12
  const carriedCount = carriedForward
    ? withLaterJanuariesFollowing(db, [{ ledgerId, period: nextPeriod }], () =>
        carryForwardYear(db, ledgerId, year),
      )
    : 0
  const moved = db
    .prepare('UPDATE ledgers SET current_period = ? WHERE id = ? AND current_period <= ?')
    .run(nextPeriod, ledgerId, period)
  const hasChanged = isNextNew || closed.changes > 0 || moved.changes > 0
  return { carriedForward, nextPeriod, carriedCount, hasChanged }
}

/** Opens the latest closed month and takes the ledger there. What its close has carried stays. */
export function reopenPeriod(db: DatabaseSync, { ledgerId, period }: LedgerPeriod): void {
  parsePeriod(period)
  assertPeriodReopenAllowed(db, ledgerId, period)
  db.prepare('UPDATE periods SET is_closed = 0, closed_at = NULL WHERE ledger_id = ? AND period = ?').run(
    ledgerId,
    period,
  )
  moveCurrentPeriod(db, ledgerId, period)
}

/** What a close or a reopening changes, as the audit trail keeps it. */
export function periodAuditSnapshot(db: DatabaseSync, { ledgerId, period }: LedgerPeriod): object {
  const periods = db.prepare(
    'SELECT period, is_closed, closed_at FROM periods WHERE ledger_id = ? AND period = ?',
  )
  const ledgers = db.prepare('SELECT current_period FROM ledgers WHERE id = ?')
  return { period: periods.get(ledgerId, period) ?? null, ledger: ledgers.get(ledgerId) ?? null }
}
