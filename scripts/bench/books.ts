/*
 * Sets five book commands beside plain SQL that reads the same figures from the same database. The
 * SQL is put together from the fragments below: one span sums up what lies before September, the
 * other covers the month itself. An opening row and an auxiliary item are stored before the first
 * timing, and the item's id then goes into both the queries and the payload of the commands.
 */
import type { DatabaseSync } from 'node:sqlite'
import {
  getAuxiliaryBalancesCommand,
  getAuxiliaryDetailCommand,
  getDetailLedgerCommand,
  getJournalCommand,
  listSubjectBalancesCommand,
} from '../../main/commands/books/bookCommands.ts'
import type { Command } from '../../main/commands/framework/types.ts'
import { POSTED } from '../../shared/vouchers/voucherStatus.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { storeAuxiliaryItem, storeOpeningRows } from '../../test/support/features/storedVouchers.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { measureSideBySide } from './support/sideBySide.ts'

const SEPTEMBER = { ledgerId: 1, startDate: '2026-09-01', endDate: '2026-09-30' }
/**
 * The item is linked to these subjects, and the bare auxiliary balances filter by the same list,
 * so the two have to change together.
 */
const WITH_ITEM = ['1122', '1123', '1221', '2202', '2203', '2241']

/**
 * SQLite doesn't reorder a CROSS JOIN: it goes through the vouchers first and looks up the entries
 * of each.
 */
const ENTRIES = `FROM vouchers CROSS JOIN voucher_entries ON voucher_id = vouchers.id
  WHERE ledger_id = 1 AND status = ${POSTED}`
/**
 * The unary plus keeps SQLite from using an index on the date, which leaves the choice of index to
 * the other conditions.
 */
const BEFORE = `${ENTRIES} AND +voucher_date < '2026-09-01'`
const WITHIN = `${ENTRIES} AND +voucher_date BETWEEN '2026-09-01' AND '2026-09-30'`
const SUMS = 'SUM(debit_amount), SUM(credit_amount)'
const LINES = `voucher_entries.id, voucher_id, voucher_date, voucher_number, voucher_word, summary, subject_code,
  debit_amount, credit_amount`
/**
 * The comparison yields 0 for 记 and 1 for other words, so within a day the 记 vouchers come first.
 * The entry id settles what is still equal.
 */
const ORDER = `ORDER BY voucher_date, voucher_word <> '记', voucher_word, voucher_number, row_order, voucher_entries.id`

/** Each book of one month, after eight others, through its command and by nothing but queries. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  storeOpeningRows(db, 1, '2026-01', [['1122', 100_00]])
  const auxiliaryItemId = storeAuxiliaryItem(db, 1, { code: 'P1', linkedTo: WITH_ITEM })
  const context = createTestContext({ db, isAdmin: true })
  const ofItems = `AND (auxiliary_item_id IS NOT NULL OR subject_code IN ('${WITH_ITEM.join("', '")}'))`
  const books: [string, Command, string[]][] = [
    ['the subject balances', listSubjectBalancesCommand, balanceQueries('', 'subject_code')],
    ['a detail ledger', getDetailLedgerCommand, detailQueries(`AND subject_code = '1122'`)],
    ['a journal of 100,000 rows', getJournalCommand, [`SELECT ${LINES} ${WITHIN} ${ORDER}`]],
    [
      'the auxiliary balances',
      getAuxiliaryBalancesCommand,
      balanceQueries(ofItems, 'subject_code, auxiliary_item_id'),
    ],
    [
      'an auxiliary detail',
      getAuxiliaryDetailCommand,
      detailQueries(
        `AND subject_code = '1122' AND IFNULL(auxiliary_item_id, ${auxiliaryItemId}) = ${auxiliaryItemId}`,
      ),
    ],
  ]
  const measurements: Measurement[] = []
  for (const [name, command, queries] of books) {
    measurements.push(
      await measureSideBySide(`${name} among 1,000,000 entries, beside the bare queries`, {
        // All five commands get the same payload, including the subject and the item.
        action: () => runCommand(context, command, { ...SEPTEMBER, subjectCode: '1122', auxiliaryItemId }),
        yardstick: () => runQueries(db, queries),
        rounds: 7,
        limit: 1.5,
      }),
    )
  }
  db.close()
  return measurements
}

function balanceQueries(condition: string, keys: string): string[] {
  // Gives two statements, one for each span, with a row for each combination of keys. The keys
  // serve as both the selected columns and the grouping.
  return [BEFORE, WITHIN].map((span) => `SELECT ${keys}, ${SUMS} ${span} ${condition} GROUP BY ${keys}`)
}

function detailQueries(condition: string): string[] {
  // The first statement gives a single row with the sums carried into the month, the second the
  // month's lines in order.
  return [`SELECT ${SUMS} ${BEFORE} ${condition}`, `SELECT ${LINES} ${WITHIN} ${condition} ${ORDER}`]
}

function runQueries(db: DatabaseSync, queries: string[]): unknown[] {
  // Preparing is part of the measured time, and `all` turns every row into an object, so the
  // yardstick pays for its results too.
  return queries.map((sql) => db.prepare(sql).all())
}
