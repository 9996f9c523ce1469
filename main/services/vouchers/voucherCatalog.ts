import type { DatabaseSync } from 'node:sqlite'
import { setImmediate } from 'node:timers/promises'
import type {
  VoucherEntryRow,
  VoucherListQuery,
  VoucherSummaryRow,
} from '../../../shared/contracts/requests/voucher.ts'
import { DELETED } from '../../../shared/vouchers/voucherStatus.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

/**
 * One more than the highest number of the period over all words; deleted vouchers do not count. Steps from word
 * to word in the index of active numbers and takes each one's last, so the number of vouchers does not matter.
 */
export function getNextVoucherNumber(db: DatabaseSync, ledgerId: number, period: string): number {
  const query = prepareOnce(
    db,
    `WITH RECURSIVE words (word) AS (
       SELECT min(voucher_word) FROM vouchers WHERE ledger_id = :ledgerId AND period = :period AND status <> ${DELETED}
       UNION ALL
       SELECT (SELECT min(voucher_word) FROM vouchers
               WHERE ledger_id = :ledgerId AND period = :period AND status <> ${DELETED} AND voucher_word > word)
       FROM words WHERE word IS NOT NULL)
     SELECT coalesce(max(
       (SELECT max(voucher_number) FROM vouchers
        WHERE ledger_id = :ledgerId AND period = :period AND status <> ${DELETED} AND voucher_word = word)
     ), 0) + 1 AS nextNumber FROM words`,
  )
  return query.get({ ledgerId, period })!.nextNumber as number
}

/** The latest date first, then the highest number. A voucher without entries never appears. */
export function listVoucherSummaries(db: DatabaseSync, query: VoucherListQuery): VoucherSummaryRow[] {
  return readSummaries(db, toConditions(query))
}

/**
 * The vouchers of `listVoucherSummaries`, read a period at a time, so that nobody else waits for a ledger of many
 * years. When books change meanwhile, all are read anew at one moment: one that moves could be listed twice, or never.
 */
export async function listVoucherSummariesInTurns(
  db: DatabaseSync,
  query: VoucherListQuery,
): Promise<VoucherSummaryRow[]> {
  if (query.period || query.voucherId !== undefined) return listVoucherSummaries(db, query)
  const version = readDataVersion(db)
  const periods = db
    .prepare('SELECT DISTINCT period FROM vouchers WHERE ledger_id = ? ORDER BY period DESC')
    .all(query.ledgerId)
  const { conditions, values } = toConditions(query)
  const parts: VoucherSummaryRow[][] = []
  for (const { period } of periods as { period: string }[]) {
    const ofPeriod = { conditions: [...conditions, 'period = :turn'], values: { ...values, turn: period } }
    parts.push(readSummaries(db, ofPeriod))
    await setImmediate()
  }
  return readDataVersion(db) === version ? parts.flat().sort(latestFirst) : listVoucherSummaries(db, query)
}

/** Another one after every write, whoever writes. */
function readDataVersion(db: DatabaseSync): string {
  const { own } = db.prepare('SELECT total_changes() AS own').get()!
  const { data_version: others } = db.prepare('PRAGMA data_version').get()!
  return `${own} ${others}`
}

function readSummaries(db: DatabaseSync, { conditions, values }: Conditions): VoucherSummaryRow[] {
  const rows = db
    .prepare(
      // The one min() decides from which entry the summary comes: the first by row order, then by id.
      // Grouping by period as well keeps to the order of the index, which saves sorting all entries.
      `SELECT voucher.id, voucher.ledger_id, period, voucher_date, voucher_number, voucher_word, status,
         summary AS first_summary, creator_id, auditor_id, bookkeeper_id,
         NULL AS creator_name, NULL AS auditor_name, NULL AS bookkeeper_name,
         sum(debit_amount) AS total_debit, sum(credit_amount) AS total_credit
       FROM vouchers AS voucher JOIN voucher_entries AS entry ON entry.voucher_id = voucher.id
       WHERE ${conditions.join(' AND ')}
       GROUP BY period, voucher.id HAVING min(row_order * 1000000000000 + entry.id) IS NOT NULL`,
    )
    .all(values) as unknown as VoucherSummaryRow[]
  // Few users stand behind many vouchers: naming them here takes a third off the whole list.
  const users = db.prepare('SELECT id, real_name FROM users').all()
  const names = new Map(users.map((user) => [user.id, user.real_name as string]))
  for (const row of rows) {
    row.creator_name = names.get(row.creator_id) ?? null
    row.auditor_name = names.get(row.auditor_id) ?? null
    row.bookkeeper_name = names.get(row.bookkeeper_id) ?? null
  }
  return rows.sort(latestFirst)
}

function latestFirst(a: VoucherSummaryRow, b: VoucherSummaryRow): number {
  if (a.voucher_date !== b.voucher_date) return a.voucher_date < b.voucher_date ? 1 : -1
  return b.voucher_number - a.voucher_number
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

interface Conditions {
  conditions: string[]
  values: Record<string, string | number>
}

/** Only what the query asks for, so that the database can go by the narrowest: the voucher, then the period. */
function toConditions(query: VoucherListQuery): Conditions {
  const { ledgerId, voucherId, status, period, dateFrom, dateTo, keyword } = query
  const conditions = ['voucher.ledger_id = :ledgerId']
  const values: Conditions['values'] = { ledgerId }
  const add = (name: string, value: string | number | undefined, condition: string) => {
    if (value === undefined || value === '') return
    conditions.push(condition)
    values[name] = value
  }
  add('voucherId', voucherId, 'voucher.id = :voucherId')
  if (status === undefined) conditions.push(`status <> ${DELETED}`)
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
