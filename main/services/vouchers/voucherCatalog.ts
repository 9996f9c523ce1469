import type { DatabaseSync } from 'node:sqlite'
import type {
  VoucherEntryRow,
  VoucherListQuery,
  VoucherSummaryRow,
} from '../../../shared/contracts/requests/voucher.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

/**
 * One more than the highest number of the period over all words; deleted vouchers do not count. Steps from word
 * to word in the index of active numbers and takes each one's last, so the number of vouchers does not matter.
 */
export function getNextVoucherNumber(db: DatabaseSync, ledgerId: number, period: string): number {
  const query = prepareOnce(
    db,
    `WITH RECURSIVE words (word) AS (
       SELECT min(voucher_word) FROM vouchers WHERE ledger_id = :ledgerId AND period = :period AND status <> 3
       UNION ALL
       SELECT (SELECT min(voucher_word) FROM vouchers
               WHERE ledger_id = :ledgerId AND period = :period AND status <> 3 AND voucher_word > word)
       FROM words WHERE word IS NOT NULL)
     SELECT coalesce(max(
       (SELECT max(voucher_number) FROM vouchers
        WHERE ledger_id = :ledgerId AND period = :period AND status <> 3 AND voucher_word = word)
     ), 0) + 1 AS nextNumber FROM words`,
  )
  return query.get({ ledgerId, period })!.nextNumber as number
}

/** The latest date first, then the highest number. A voucher without entries never appears. */
export function listVoucherSummaries(db: DatabaseSync, query: VoucherListQuery): VoucherSummaryRow[] {
  const { conditions, values } = toConditions(query)
  return db
    .prepare(
      // The one min() decides from which entry the summary comes: the first by row order, then by id.
      // Grouping by period as well keeps to the order of the index, which saves sorting all entries.
      `SELECT voucher.id, voucher.ledger_id, period, voucher_date, voucher_number, voucher_word, status,
         summary AS first_summary, creator_id, auditor_id, bookkeeper_id,
         (SELECT real_name FROM users WHERE id = creator_id) AS creator_name,
         (SELECT real_name FROM users WHERE id = auditor_id) AS auditor_name,
         (SELECT real_name FROM users WHERE id = bookkeeper_id) AS bookkeeper_name,
         sum(debit_amount) AS total_debit, sum(credit_amount) AS total_credit
       FROM vouchers AS voucher JOIN voucher_entries AS entry ON entry.voucher_id = voucher.id
       WHERE ${conditions.join(' AND ')}
       GROUP BY period, voucher.id HAVING min(row_order * 1000000000000 + entry.id) IS NOT NULL
       ORDER BY voucher_date DESC, voucher_number DESC`,
    )
    .all(values) as unknown as VoucherSummaryRow[]
}

export function listVoucherEntries(db: DatabaseSync, voucherId: number): VoucherEntryRow[] {
  return db
    .prepare(
      `SELECT entry.*, subject.name AS subject_name, item.code AS cash_flow_code, item.name AS cash_flow_name
       FROM voucher_entries AS entry
       JOIN vouchers AS voucher ON voucher.id = entry.voucher_id
       LEFT JOIN subjects AS subject
         ON subject.ledger_id = voucher.ledger_id AND subject.code = entry.subject_code
       LEFT JOIN cash_flow_items AS item ON item.id = entry.cash_flow_item_id
       WHERE entry.voucher_id = ? ORDER BY entry.row_order, entry.id`,
    )
    .all(voucherId) as unknown as VoucherEntryRow[]
}

export function getVoucherLedgerId(db: DatabaseSync, voucherId: number): number | null {
  const row = db.prepare('SELECT ledger_id FROM vouchers WHERE id = ?').get(voucherId)
  return (row?.ledger_id as number | undefined) ?? null
}

/** Only what the query asks for, so that the database can go by the narrowest: the voucher, then the period. */
function toConditions({ ledgerId, voucherId, status, period, dateFrom, dateTo, keyword }: VoucherListQuery) {
  const conditions = ['voucher.ledger_id = :ledgerId']
  const values: Record<string, string | number> = { ledgerId }
  const add = (name: string, value: string | number | undefined, condition: string) => {
    if (value === undefined || value === '') return
    conditions.push(condition)
    values[name] = value
  }
  add('voucherId', voucherId, 'voucher.id = :voucherId')
  if (status === undefined) conditions.push('status <> 3')
  else if (status !== 'all') add('status', status, 'status = :status')
  add('period', period, 'period = :period')
  add('dateFrom', dateFrom, 'voucher_date >= :dateFrom')
  add('dateTo', dateTo, 'voucher_date <= :dateTo')
  add(
    'keyword',
    keyword,
    `EXISTS (SELECT 1 FROM voucher_entries WHERE voucher_id = voucher.id AND summary LIKE '%' || :keyword || '%')`,
  )
  return { conditions, values }
}
