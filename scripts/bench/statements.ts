/*
 * Times the building of each statement against one plain grouping query over the same entries. A
 * single copy of the large books serves both halves: the enterprise is measured first, then the
 * ledger is rewritten in place as a non-profit and measured again. That order cannot be reversed,
 * since the rewriting deletes the enterprise's subjects and carry-forward rules.
 */
import type { DatabaseSync } from 'node:sqlite'
import { seedPLCarryForwardRulesForLedger, seedSubjectsForLedger } from '../../main/database/seed/index.ts'
import { loadLedger } from '../../main/services/ledgers/ledgerCatalog.ts'
import { buildStatement } from '../../main/services/reporting/statements/buildStatement.ts'
import { buildScope } from '../../main/services/reporting/statements/reportScope.ts'
import type { ReportType } from '../../shared/contracts/statement.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { measureSideBySide } from './support/sideBySide.ts'

const ROUNDS = 5

/**
 * In SQLite, `CROSS JOIN` fixes the order of the loops: vouchers outside, their entries inside.
 * The planner therefore cannot choose another plan for the yardstick.
 */
const BARE_SUMS = `SELECT subject_code, substr(voucher_date, 1, 7) AS month, is_carry_forward, status,
    SUM(debit_amount - credit_amount)
  FROM vouchers CROSS JOIN voucher_entries ON voucher_id = vouchers.id
  WHERE ledger_id = 1 GROUP BY subject_code, month, is_carry_forward, status`

/** Every statement over all ten months, first of an enterprise and then of a non-profit with as many entries. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  // The copy is thrown away at the end, so the mass updates need not wait for the disk.
  db.exec('PRAGMA synchronous = OFF')
  addCashFlows(db)
  const enterprise = await measure(db, 'an enterprise', [
    'balance_sheet',
    'income_statement',
    'equity_statement',
    'cashflow_statement',
  ])
  turnIntoNonProfit(db)
  const nonProfit = await measure(db, 'a non-profit', [
    'balance_sheet',
    'activity_statement',
    'cashflow_statement',
  ])
  db.close()
  return [...enterprise, ...nonProfit]
}

/** Every second voucher is paid from the bank, and every fiftieth also draws cash, which is no flow. */
function addCashFlows(db: DatabaseSync): void {
  // The order of the updates matters. Row 4 is the credit line, so voucher 50 first moves it to
  // 1002; then 50 / 2 % 20 = 5 gives it the item five after the lowest id. The last update puts
  // row 0 on 1001 and clears its item, which the second would otherwise have filled in again.
  db.exec(`
    UPDATE voucher_entries SET subject_code = '1002' WHERE row_order = 4 AND voucher_id % 2 = 0;
    UPDATE voucher_entries SET cash_flow_item_id = (SELECT MIN(id) FROM cash_flow_items) + voucher_id / 2 % 20
    WHERE subject_code IN ('1001', '1002', '1012');
    UPDATE voucher_entries SET subject_code = '1001', cash_flow_item_id = NULL
    WHERE row_order = 0 AND voucher_id % 50 = 0`)
}

/** The cash stays; all else moves to the other chart, and every hundredth voucher releases restricted net assets. */
function turnIntoNonProfit(db: DatabaseSync): void {
  db.exec(
    `UPDATE ledgers SET standard_type = 'npo'; DELETE FROM pl_carry_forward_rules; DELETE FROM subjects`,
  )
  // The new subjects must be there before the leaves are collected below.
  seedSubjectsForLedger(db, 1, 'npo')
  seedPLCarryForwardRulesForLedger(db, 1, 'npo')
  // Positions count from 1, hence the `1 +` before the remainder: with 40 leaves, row 2 of voucher
  // 3 gives 1 + (21 + 26) % 40 = 8. The first matching case wins, so cash lines stay cash even in
  // voucher 101, whose other lines go to 3101 for the credit and 3102 for the debits. Leaves leave
  // out cash subjects, so no new cash lines arise.
  db.exec(`
    CREATE TEMP TABLE leaves (position INTEGER PRIMARY KEY, code TEXT);
    INSERT INTO leaves (code) SELECT code FROM subjects AS subject
    WHERE NOT is_cash_flow AND category <> 'net_assets'
      AND NOT EXISTS (SELECT 1 FROM subjects WHERE parent_code = subject.code);

    UPDATE voucher_entries SET subject_code = CASE
      WHEN subject_code IN ('1001', '1002') THEN subject_code
      WHEN subject_code = '1012' THEN '1009'
      WHEN voucher_id % 100 = 1 THEN iif(row_order = 4, '3101', '3102')
      ELSE (SELECT code FROM leaves WHERE position = 1 + (voucher_id * 7 + row_order * 13) % (SELECT count(*) FROM leaves))
    END`)
}

async function measure(db: DatabaseSync, owner: string, types: ReportType[]): Promise<Measurement[]> {
  // Loaded anew for each half, so that the second sees the changed standard type.
  const ledger = loadLedger(db, 1)
  // `Array.fromAsync` awaits each result before it takes the next type, so the statements are
  // never timed at once.
  return Array.fromAsync(types, (type) => {
    const scope = buildScope(type, '2026-10', '2026-01', '2026-10', true)
    const name = `the ${type.replace('_', ' ')} of ${owner} with 1,000,000 entries, beside the bare sums`
    return measureSideBySide(name, {
      action: () => buildStatement(db, ledger, scope, type, '2026-11-01'),
      // Preparing the query and fetching all its rows are both part of the yardstick.
      yardstick: () => db.prepare(BARE_SUMS).all(),
      rounds: ROUNDS,
      limit: type === 'cashflow_statement' ? 2.5 : 1.5,
    })
  })
}
