import type { DatabaseSync, SQLOutputValue } from 'node:sqlite'

export interface LedgerYear {
  ledgerId: number
  fiscalYear: string
}

/** Begins with the year and a dash, taken as plain text: the full stop is the character after the dash. */
function inYear(column: string): string {
  return `(${column} >= :fiscalYear || '-' AND ${column} < :fiscalYear || '.')`
}

const OF_YEAR = `ledger_id = :ledgerId AND ${inYear('period')}`

const QUERIES = {
  vouchers: `SELECT * FROM vouchers WHERE ${OF_YEAR} ORDER BY voucher_date, voucher_number, id`,
  entries: `SELECT * FROM voucher_entries WHERE voucher_id IN (SELECT id FROM vouchers WHERE ${OF_YEAR})
    ORDER BY voucher_id, row_order, id`,
  electronicVouchers: `SELECT record.*, original_name, stored_path, sha256, file_size
    FROM electronic_voucher_records AS record JOIN electronic_voucher_files AS file ON file.id = file_id
    WHERE record.ledger_id = :ledgerId AND (${inYear('source_date')} OR ${inYear('imported_at')})
    ORDER BY record.id`,
  logs: `SELECT * FROM operation_logs
    WHERE id IN (SELECT id FROM operation_logs WHERE ledger_id = :ledgerId) AND ${inYear('+created_at')} ORDER BY id`,
}

export type ArchiveRowSet = keyof typeof QUERIES

/** The rows of a ledger's year as they are stored, deleted vouchers included. */
export function iterateArchiveRows(
  db: DatabaseSync,
  rowSet: ArchiveRowSet,
  { ledgerId, fiscalYear }: LedgerYear,
): Iterable<Record<string, SQLOutputValue>> {
  return db.prepare(QUERIES[rowSet]).iterate({ ledgerId, fiscalYear })
}
