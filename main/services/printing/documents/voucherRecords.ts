/*
 * Reads the vouchers to be printed, with their entries, and returns them as records in yuan. Rows
 * of vouchers and of entries come from two queries over the same list of ids and are joined in
 * memory by voucher id. The request is checked as a whole: one missing voucher or a second ledger
 * refuses all of it. Sorting comes last and decides the order on paper.
 */
import type { DatabaseSync } from 'node:sqlite'
import { sumAmounts, toExactCents } from '../../../../shared/money.ts'
import { getVoucherWordPriority } from '../../../../shared/vouchers/voucherOrder.ts'
import { readTransaction } from '../../../database/readTransaction.ts'
import type { PrintVoucher } from '../printDocument.ts'

/**
 * The ledger's fields come with each row for the check that all vouchers share one ledger;
 * toRecord leaves them out.
 */
type VoucherRow = Omit<PrintVoucher, 'totalDebit' | 'totalCredit' | 'entries'> & {
  ledgerId: number
  ledgerName: string
}

interface EntryRow {
  voucherId: number
  summary: string
  subjectCode: string
  subjectName: string
  /**
   * Whole cents, as is creditCents; toRecord divides them by 100.
   */
  debitCents: number
  creditCents: number
}

/**
 * The ids travel as one JSON array in a single parameter, so the SQL is the same for a list of any
 * length. A query that uses this must call the vouchers table v.
 */
const LISTED = 'v.id IN (SELECT value FROM json_each(?))'

/** The ledgers of those of the vouchers that exist. */
export function listLedgerIdsOfVouchers(db: DatabaseSync, voucherIds: readonly number[]): number[] {
  const ledgers = db.prepare(`SELECT DISTINCT ledger_id FROM vouchers v WHERE ${LISTED}`)
  return ledgers.all(JSON.stringify(voucherIds)).map(({ ledger_id }) => ledger_id as number)
}

/** The vouchers of one ledger in the order in which they are bound, whatever their status. */
export function buildVoucherRecords(
  db: DatabaseSync,
  voucherIds: readonly number[],
): { ledgerId: number; ledgerName: string; records: PrintVoucher[] } {
  const ids = JSON.stringify(voucherIds)
  // Both queries run in one transaction, so that a change stored between them cannot pair a
  // voucher with entries of another state.
  const [vouchers, entries] = readTransaction(
    db,
    () => [listVouchers(db, ids), listEntries(db, ids)] as const,
  )
  const [first] = vouchers
  // A repeated id is refused too: [7, 7] finds one row for two ids. An empty list fails for want
  // of a first voucher.
  if (!first || vouchers.length < voucherIds.length) throw new Error('存在无效凭证，无法生成打印任务')
  if (vouchers.some(({ ledgerId }) => ledgerId !== first.ledgerId))
    throw new Error('凭证批量打印仅支持同一账套')

  const entriesByVoucher = Map.groupBy(entries, ({ voucherId }) => voucherId)
  // A voucher without entries is still printed, with an empty list.
  const records = vouchers.map((voucher) => toRecord(voucher, entriesByVoucher.get(voucher.id) ?? []))
  return { ledgerId: first.ledgerId, ledgerName: first.ledgerName, records: sortVoucherRecords(records) }
}

function listVouchers(db: DatabaseSync, ids: string): VoucherRow[] {
  // The column name is put straight into the SQL, so it must be a constant from this code. The
  // real name is preferred, then the user name; with no matching user the name is empty.
  const nameOf = (column: string) =>
    `COALESCE((SELECT COALESCE(real_name, username) FROM users WHERE id = v.${column}), '')`
  return db
    .prepare(
      `SELECT v.id, v.voucher_word AS voucherWord, v.voucher_number AS voucherNumber, v.voucher_date AS voucherDate,
              ${nameOf('creator_id')} AS creatorName, ${nameOf('auditor_id')} AS auditorName,
              ${nameOf('bookkeeper_id')} AS bookkeeperName, v.ledger_id AS ledgerId, l.name AS ledgerName
       FROM vouchers v JOIN ledgers l ON l.id = v.ledger_id
       WHERE ${LISTED} ORDER BY v.voucher_date, v.voucher_number, v.id`,
    )
    .all(ids) as unknown as VoucherRow[]
}

/**
 * The left join keeps entries whose subject is not in the ledger. Grouping preserves the order of
 * rows, so row_order here is the order of lines on the printed voucher.
 */
function listEntries(db: DatabaseSync, ids: string): EntryRow[] {
  return db
    .prepare(
      `SELECT v.id AS voucherId, e.summary, e.subject_code AS subjectCode, COALESCE(s.name, '') AS subjectName,
              e.debit_amount AS debitCents, e.credit_amount AS creditCents
       FROM vouchers v JOIN voucher_entries e ON e.voucher_id = v.id
       LEFT JOIN subjects s ON s.ledger_id = v.ledger_id AND s.code = e.subject_code
       WHERE ${LISTED} ORDER BY v.id, e.row_order, e.id`,
    )
    .all(ids) as unknown as EntryRow[]
}

function toRecord({ ledgerId, ledgerName, ...voucher }: VoucherRow, entries: EntryRow[]): PrintVoucher {
  // Adds whole cents as BigInt and divides once at the end, so no rounding errors pile up.
  const sumYuan = (side: 'debitCents' | 'creditCents') =>
    toExactCents(sumAmounts(entries.map((entry) => BigInt(entry[side])))) / 100
  return {
    ...voucher,
    totalDebit: sumYuan('debitCents'),
    totalCredit: sumYuan('creditCents'),
    entries: entries.map(({ summary, subjectCode, subjectName, debitCents, creditCents }) => ({
      summary,
      subjectCode,
      subjectName,
      debitAmount: debitCents / 100,
      creditAmount: creditCents / 100,
    })),
  }
}

/** On paper the vouchers go by their day first, unlike on the screens. */
function sortVoucherRecords(records: PrintVoucher[]): PrintVoucher[] {
  // Dates are compared as text, which suits the form 2026-01-05. A difference of 0 passes on to
  // the next key, and full ties keep the order of the query, which ends with the id.
  return records.toSorted(
    (left, right) =>
      Number(left.voucherDate > right.voucherDate) - Number(left.voucherDate < right.voucherDate) ||
      getVoucherWordPriority(left.voucherWord) - getVoucherWordPriority(right.voucherWord) ||
      left.voucherNumber - right.voucherNumber,
  )
}
