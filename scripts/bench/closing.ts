/*
 * Times a carry-forward preview and a year-end close, each beside a grouped sum over the periods
 * concerned. Both go through `compare`, which runs the bare query and the command in turns, undoes
 * the command where needed and notes how far the heap grew. A closed December has to be reopened
 * before the next round can close it again.
 */
import {
  closePeriodCommand,
  previewCarryForwardCommand,
  reopenPeriodCommand,
} from '../../main/commands/closing/periodCommands.ts'
import { seedPLCarryForwardRulesForLedger } from '../../main/database/seed/index.ts'
import { POSTED } from '../../shared/vouchers/voucherStatus.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { compareTimes, timeInTurns } from './support/sideBySide.ts'

const BARE_SUMS = `SELECT subject_code, sum(debit_amount - credit_amount)
  FROM vouchers JOIN voucher_entries ON voucher_id = vouchers.id
  WHERE ledger_id = 1 AND period BETWEEN ? AND ? AND status = ${POSTED} GROUP BY subject_code`

/** The preview of a month and the close of a December, each in turn with the one query that sums its entries. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  seedPLCarryForwardRulesForLedger(db, 1)
  const context = createTestContext({ db, isAdmin: true })
  // Prepared once, so the rounds measure only its execution.
  const bareSums = db.prepare(BARE_SUMS)
  const december = { ledgerId: 1, period: '2026-12' }
  return [
    await compare('previewing the carry-forward of 20,000 vouchers, beside the bare sums', 21, {
      command: () => runCommand(context, previewCarryForwardCommand, { ledgerId: 1, period: '2026-05' }),
      // The same month as both bounds narrows the range to that month.
      bare: () => bareSums.all('2026-05', '2026-05'),
    }),
    await compare('closing a December over 900,000 posted entries, beside the bare sums', 5, {
      command: () => runCommand(context, closePeriodCommand, december),
      bare: () => bareSums.all('2026-01', '2026-12'),
      undo: () => runCommand(context, reopenPeriodCommand, december),
    }),
  ]
}

async function compare(
  name: string,
  rounds: number,
  steps: { command: () => unknown; bare: () => unknown; undo?: () => unknown },
): Promise<Measurement> {
  const heapBefore = process.memoryUsage().heapUsed
  let heapPeak = heapBefore
  const [bareMs, ms] = await timeInTurns([steps.bare, steps.command], rounds, (step) => {
    // The heap is read between the steps and before any undo. As the peak starts at the first
    // reading, the growth is never below zero.
    heapPeak = Math.max(heapPeak, process.memoryUsage().heapUsed)
    // The undo follows the command only, not the bare query, and its promise is handed back to
    // `timeInTurns`.
    return step === steps.command && steps.undo?.()
  })
  // The times arrive with the bare one first and are passed on the other way round.
  return compareTimes(
    name,
    [ms, bareMs],
    1.5,
    `, heap + ${((heapPeak - heapBefore) / 2 ** 20).toFixed(1)} MB`,
  )
}
