import { saveInitialBalancesCommand } from '../../../main/commands/accounts/initialBalanceCommands.ts'
import { listSubjectBalancesCommand } from '../../../main/commands/books/bookCommands.ts'
import { closePeriodCommand } from '../../../main/commands/closing/periodCommands.ts'
import type { Command } from '../../../main/commands/framework/types.ts'
import { updateLedgerCommand } from '../../../main/commands/ledgers/ledgerCommands.ts'
import { voucherBatchActionCommand } from '../../../main/commands/vouchers/voucherBatchCommands.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../books.ts'
import { createTestContext } from '../commandContext.ts'
import { openTestDatabase } from '../testDatabase.ts'

/** Subject codes with yuan, credits negative. */
type Amounts = Record<string, number>

export type ClosingBooks = Awaited<ReturnType<typeof openClosingBooks>>

/** One ledger in books of its own, with the steps of a month end as its administrator takes them. */
export async function openClosingBooks(ledger?: Parameters<typeof createTestLedger>[1]) {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const ledgerId = await createTestLedger(admin, ledger)
  const run = <Data>(command: Command<Data>, fields: object = {}) =>
    runCommand(admin, command, { ledgerId, ...fields })
  return {
    db,
    admin,
    ledgerId,
    run,
    close: (period: string) => run(closePeriodCommand, { period }),
    enter: (currentPeriod: string) => run(updateLedgerCommand, { id: ledgerId, currentPeriod }),
    /** A voucher in the current period, posted unless told otherwise; answers its id. */
    async book(amounts: Amounts, fields?: Parameters<typeof saveTestVoucher>[2]) {
      const entries = Object.entries(amounts)
      return (await saveTestVoucher(admin, ledgerId, { entries, status: 2, ...fields })).voucherId
    },
    act: (action: string, ...voucherIds: number[]) =>
      run(voucherBatchActionCommand, { action, voucherIds, reason: '有误', approvalTag: '批-1' }),
    saveOpening: (period: string, amounts: Amounts) =>
      run(saveInitialBalancesCommand, {
        period,
        entries: Object.entries(amounts).map(([subjectCode, yuan]) => ({
          subjectCode,
          [yuan > 0 ? 'debitAmount' : 'creditAmount']: Math.abs(yuan),
        })),
      }),
    /** The stored opening rows of a month, a row of two zeros as 0. */
    readOpening(period: string): Amounts {
      const query = db.prepare(
        `SELECT subject_code AS code, debit_amount - credit_amount AS cents FROM initial_balances
         WHERE ledger_id = ? AND period = ?`,
      )
      return Object.fromEntries(
        query.all(ledgerId, period).map(({ code, cents }) => [code, Number(cents) / 100]),
      )
    },
    /** What the books show at the start or the end of a day, for the subjects that have a balance then. */
    async readBalances(part: 'opening' | 'ending', date: string): Promise<Amounts> {
      const rows = await run(listSubjectBalancesCommand, { startDate: date, endDate: date })
      const balances = rows.map((row) => [
        row.subject_code,
        (row[`${part}_debit_amount`] - row[`${part}_credit_amount`]) / 100,
      ])
      return Object.fromEntries(balances.filter(([, yuan]) => yuan !== 0))
    },
    readLogs(module: string) {
      const query = db.prepare('SELECT * FROM operation_logs WHERE module = ? AND ledger_id = ? ORDER BY id')
      return query.all(module, ledgerId).map((row) => ({
        event: `${row.action} ${row.target_type} ${row.target_id}`,
        details: JSON.parse(row.details_json as string),
      }))
    },
    /** Why a command failed: code and message. Throws when it has left anything behind. */
    async refuse(command: Command, fields: object = {}, context = admin): Promise<string> {
      const tables = db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`).all()
      const dump = () => JSON.stringify(tables.map(({ name }) => db.prepare(`SELECT * FROM ${name}`).all()))
      const before = dump()
      const { error } = await command(context, { ledgerId, ...fields })
      if (dump() !== before) throw new Error('the command has changed the books')
      return `${error?.code} ${error?.message}`
    },
  }
}
