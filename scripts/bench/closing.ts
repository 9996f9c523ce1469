import {
  closePeriodCommand,
  previewCarryForwardCommand,
  reopenPeriodCommand,
} from '../../main/commands/closing/periodCommands.ts'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import { seedPLCarryForwardRulesForLedger } from '../../main/database/seed/index.ts'
import { createNodeRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { runCommand } from '../../test/support/books.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './largeBooks.ts'
import { median } from './median.ts'

const BARE_SUMS = `SELECT subject_code, sum(debit_amount - credit_amount)
  FROM vouchers JOIN voucher_entries ON voucher_id = vouchers.id
  WHERE ledger_id = 1 AND period BETWEEN ? AND ? AND status = 2 GROUP BY subject_code`

/** The preview of a month and the close of a December, each in turn with the one query that sums its entries. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  seedPLCarryForwardRulesForLedger(db, 1)
  const actor = resolveSessionActor(db, issueSession(db, 1), 'cli')
  const context = createCommandContext({ db, runtime: createNodeRuntimeContext(), actor })
  const bareSums = db.prepare(BARE_SUMS)
  const december = { ledgerId: 1, period: '2026-12' }
  return [
    await compare('previewing the carry-forward of 20,000 vouchers, beside the bare sums', 21, {
      command: () => runCommand(context, previewCarryForwardCommand, { ledgerId: 1, period: '2026-05' }),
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
  const times = { bare: [] as number[], command: [] as number[] }
  const heapBefore = process.memoryUsage().heapUsed
  let heapPeak = heapBefore
  for (let round = 0; round < rounds; round += 1) {
    for (const step of ['bare', 'command'] as const) {
      const startedAt = performance.now()
      await steps[step]()
      times[step].push(performance.now() - startedAt)
    }
    heapPeak = Math.max(heapPeak, process.memoryUsage().heapUsed)
    await steps.undo?.()
  }
  const [ms, bareMs] = [median(times.command), median(times.bare)]
  const heapMb = (heapPeak - heapBefore) / 2 ** 20
  const detail = `${ms.toFixed(0)} ms / ${bareMs.toFixed(0)} ms, heap + ${heapMb.toFixed(1)} MB`
  return { name, ratio: ms / bareMs, limit: 1.5, detail }
}
