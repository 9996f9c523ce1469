import {
  executeCarryForwardCommand,
  previewCarryForwardCommand,
} from '../../../main/commands/closing/periodCommands.ts'
import { createVoucherCommand } from '../../../main/commands/vouchers/voucherCommands.ts'
import { loadLedger } from '../../../main/services/ledgers/ledgerCatalog.ts'
import {
  buildStatement,
  type StatementOptions,
} from '../../../main/services/reporting/statements/buildStatement.ts'
import { buildScope } from '../../../main/services/reporting/statements/reportScope.ts'
import type { ReportType, StatementContent } from '../../../shared/contracts/statement.ts'
import { openClosingBooks } from './closingBooks.ts'

/** A subject code with yuan, credits negative, and the code of a cash-flow item where the rules know none. */
export type BookedEntry = [subjectCode: string, yuan: number, itemCode?: string]

export type StatementTestBooks = Awaited<ReturnType<typeof openStatementBooks>>

/** One ledger in books of its own, kept through the commands, and its statements. */
export async function openStatementBooks(ledger?: Parameters<typeof openClosingBooks>[0]) {
  const books = await openClosingBooks(ledger)
  const { db, ledgerId, run, act } = books
  const findItem = db.prepare('SELECT id FROM cash_flow_items WHERE ledger_id = ? AND code = ?')

  /** An unaudited voucher in the current period; answers its id. */
  async function draft(...entries: BookedEntry[]): Promise<number> {
    const { voucherId } = await run(createVoucherCommand, {
      voucherDate: `${loadLedger(db, ledgerId).current_period}-15`,
      description: '测试',
      entries: entries.map(([subjectCode, yuan, itemCode]) => ({
        subjectCode,
        [yuan > 0 ? 'debitAmount' : 'creditAmount']: Math.abs(yuan),
        cashFlowItemId: itemCode ? findItem.get(ledgerId, itemCode)!.id : null,
      })),
    })
    return voucherId
  }

  async function postDraft(voucherId: number): Promise<number> {
    for (const action of ['audit', 'bookkeep']) await act(action, voucherId)
    return voucherId
  }

  return {
    ...books,
    draft,
    postDraft,
    post: async (...entries: BookedEntry[]) => postDraft(await draft(...entries)),
    /** Carries the month's result forward, if it has one, and posts that. */
    async carryForward(period: string): Promise<void> {
      if (!(await run(previewCarryForwardCommand, { period })).required) return
      const { voucherId, status } = await run(executeCarryForwardCommand, { period })
      if (status === 0) await postDraft(voucherId)
    },
    /** For "2026-03", or for "2026-01..2026-03"; a balance sheet takes the last month. */
    build(
      type: ReportType,
      months: string,
      { unposted = false, ...options }: StatementOptions & { unposted?: boolean } = {},
    ): StatementContent {
      const [start, end = start] = months.split('..')
      const scope = buildScope(type, end, start, end, unposted)
      return buildStatement(db, loadLedger(db, ledgerId), scope, type, '2027-01-01T00:00:00.000Z', options)
    },
  }
}

/**
 * The lines that hold any amount, in yuan, in the order of the table's columns. A balance sheet's go by their label,
 * all others by their key; where a key repeats, the second is "key 2".
 */
export function readFigures({ reportType, tables: [table] }: StatementContent): Record<string, number[]> {
  const lines = table.rows.flatMap(({ key, cells }) =>
    reportType === 'balance_sheet'
      ? [0, 3].map((at) => ({ name: String(cells[at]!.value), amounts: cells.slice(at + 1, at + 3) }))
      : [{ name: key, amounts: cells.slice(1) }],
  )
  const figures: Record<string, number[]> = {}
  for (const [name, namesakes] of Map.groupBy(lines, (line) => line.name)) {
    for (const [index, { amounts }] of namesakes.entries()) {
      const yuan = amounts.map(({ value }) => Number(value) / 100)
      if (yuan.some(Boolean)) figures[index === 0 ? name : `${name} ${index + 1}`] = yuan
    }
  }
  return figures
}

/** The headline figures in yuan, by key. */
export function readTotals({ totals }: StatementContent): Record<string, number> {
  return Object.fromEntries(totals.map(({ key, amountCents }) => [key, amountCents / 100]))
}
