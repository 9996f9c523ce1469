import type { DatabaseSync, StatementSync } from 'node:sqlite'
import type { SubjectCodeRange } from '../../../shared/contracts/requests/book.ts'
import { POSTED } from '../../../shared/vouchers/voucherStatus.ts'

/** Which entries a book reads. The voucher's date decides, never its period. */
export interface EntryFilter extends SubjectCodeRange {
  ledgerId: number
  fromDate: string
  /** This day still counts. */
  toDate: string
  /** Ends the span earlier, without this day. */
  beforeDate?: string
  /** From this day on, vouchers count that are not posted yet; null: never. */
  unpostedFromDate: string | null
  codes?: string[]
  /** Entries that name this item (any, without an id), and those of these subjects that name none. */
  item?: { id?: number; impliedForCodes: string[] }
}

export interface BookLedgerEntry {
  entry_id: number
  voucher_id: number
  voucher_date: string
  voucher_number: number
  voucher_word: string
  summary: string
  subject_code: string
  debit_amount: number
  credit_amount: number
}

export interface EntrySum {
  code: string
  /** The item that the entries name; there only when the filter asks for items. */
  itemId?: bigint | null
  debitCents: bigint
  creditCents: bigint
}

const BOOKING_ORDER = `voucher_date, voucher_word <> '记', voucher_word, voucher_number, row_order, entry.id`

/** The entries come in booking order. */
export function listLedgerEntries(db: DatabaseSync, filter: EntryFilter): BookLedgerEntry[] {
  const columns = `entry.id AS entry_id, voucher_id, voucher_date, voucher_number, voucher_word, summary,
    subject_code, debit_amount, credit_amount`
  const { statement, values } = prepareEntryQuery(db, columns, filter, `ORDER BY ${BOOKING_ORDER}`)
  return statement.all(values) as unknown as BookLedgerEntry[]
}

/** The entries come in booking order, one at a time. */
export function iterateEntryItems(
  db: DatabaseSync,
  filter: EntryFilter,
): Iterable<{ code: string; itemId: number | null }> {
  const columns = 'subject_code AS code, auxiliary_item_id AS itemId'
  const { statement, values } = prepareEntryQuery(db, columns, filter, `ORDER BY ${BOOKING_ORDER}`)
  return statement.iterate(values) as Iterable<{ code: string; itemId: number | null }>
}

/** A sum for each subject, or for each subject and item when the filter asks for items. */
export function sumLedgerEntries(db: DatabaseSync, filter: EntryFilter): EntrySum[] {
  if (filter.beforeDate !== undefined && filter.beforeDate <= filter.fromDate) return []
  const columns = `subject_code AS code, ${filter.item ? 'auxiliary_item_id AS itemId,' : ''}
    SUM(debit_amount) AS debitCents, SUM(credit_amount) AS creditCents`
  const grouping = filter.item ? 'GROUP BY subject_code, auxiliary_item_id' : 'GROUP BY subject_code'
  const { statement, values } = prepareEntryQuery(db, columns, filter, grouping)
  statement.setReadBigInts(true)
  return statement.all(values) as unknown as EntrySum[]
}

/**
 * The way leads from the ledger's vouchers to their entries: CROSS JOIN fixes that order, and the plus keeps
 * SQLite from the index of dates, which holds the vouchers of every client.
 */
function prepareEntryQuery(
  db: DatabaseSync,
  columns: string,
  filter: EntryFilter,
  ending: string,
): { statement: StatementSync; values: Record<string, string | number | null> } {
  const { ledgerId, fromDate, toDate, beforeDate, unpostedFromDate, codes, item } = filter
  const values: Record<string, string | number | null> = { ledgerId, fromDate, toDate, unpostedFromDate }
  const conditions = [
    'ledger_id = :ledgerId',
    '+voucher_date BETWEEN :fromDate AND :toDate',
    `(status = ${POSTED} OR status < ${POSTED} AND +voucher_date >= :unpostedFromDate)`,
  ]
  function narrow(condition: string, named: typeof values) {
    conditions.push(condition)
    Object.assign(values, named)
  }
  const [firstCode, lastCode] = [filter.subjectCodeStart?.trim(), filter.subjectCodeEnd?.trim()]
  if (beforeDate !== undefined) narrow('+voucher_date < :beforeDate', { beforeDate })
  if (firstCode) narrow('subject_code >= :firstCode', { firstCode })
  if (lastCode) narrow('subject_code <= :lastCode', { lastCode })
  if (codes) narrow('subject_code IN (SELECT value FROM json_each(:codes))', { codes: JSON.stringify(codes) })
  if (item) {
    narrow(
      `iif(auxiliary_item_id IS NULL, subject_code IN (SELECT value FROM json_each(:impliedForCodes)),
         :itemId IS NULL OR auxiliary_item_id = :itemId)`,
      { impliedForCodes: JSON.stringify(item.impliedForCodes), itemId: item.id ?? null },
    )
  }
  const statement = db.prepare(
    `SELECT ${columns} FROM vouchers AS voucher CROSS JOIN voucher_entries AS entry ON voucher_id = voucher.id
     WHERE ${conditions.join(' AND ')} ${ending}`,
  )
  return { statement, values }
}
