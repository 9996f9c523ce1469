import type { DatabaseSync } from 'node:sqlite'
import type { VoucherStatus } from '../../../shared/contracts/requests/voucher.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'

export interface VoucherSwapVoucher extends VoucherContent {
  id: number
  ledgerId: number
  period: string
}

/** What moves with the entries. Word, number and the history of reversals stay. */
type VoucherContent = {
  voucherDate: string
  status: VoucherStatus
  creatorId: number | null
  auditorId: number | null
  bookkeeperId: number | null
  attachmentCount: number
  isCarryForward: number
}

/** Those of the given ids that exist, in the order of the ids. */
export function listVoucherSwapVouchers(
  db: DatabaseSync,
  voucherIds: readonly number[],
): VoucherSwapVoucher[] {
  return db
    .prepare(
      `SELECT voucher.id, ledger_id AS ledgerId, period, voucher_date AS voucherDate, status,
         creator_id AS creatorId, auditor_id AS auditorId, bookkeeper_id AS bookkeeperId,
         attachment_count AS attachmentCount, is_carry_forward AS isCarryForward
       FROM json_each(?) AS given JOIN vouchers AS voucher ON voucher.id = given.value ORDER BY given.key`,
    )
    .all(JSON.stringify(voucherIds)) as unknown as VoucherSwapVoucher[]
}

/** Each of the two takes what the other holds. */
export function swapVoucherContents(
  db: DatabaseSync,
  first: VoucherSwapVoucher,
  second: VoucherSwapVoucher,
): void {
  nestedTransaction(db, () => {
    writeContent(db, first.id, second)
    writeContent(db, second.id, first)
    swapEntries(db, first.id, second.id)
    swapSourceLinks(db, first.id, second.id)
  })
}

function writeContent(db: DatabaseSync, voucherId: number, content: VoucherContent): void {
  const { voucherDate, status, creatorId, auditorId, bookkeeperId, attachmentCount, isCarryForward } = content
  db.prepare(
    `UPDATE vouchers SET voucher_date = ?, status = ?, creator_id = ?, auditor_id = ?, bookkeeper_id = ?,
       attachment_count = ?, is_carry_forward = ?, updated_at = datetime('now')
     WHERE id = ?`,
  ).run(voucherDate, status, creatorId, auditorId, bookkeeperId, attachmentCount, isCarryForward, voucherId)
}

/** Stores a crossed copy of all entries, then removes the old ones: new ids are always higher. */
function swapEntries(db: DatabaseSync, first: number, second: number): void {
  const { lastId } = db.prepare('SELECT max(id) AS lastId FROM voucher_entries').get() as { lastId: number }
  db.prepare(
    `INSERT INTO voucher_entries (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount,
       auxiliary_item_id, cash_flow_item_id)
     SELECT iif(voucher_id = :first, :second, :first), row_order, summary, subject_code, debit_amount,
       credit_amount, auxiliary_item_id, cash_flow_item_id
     FROM voucher_entries WHERE voucher_id IN (:first, :second) ORDER BY row_order, id`,
  ).run({ first, second })
  db.prepare('DELETE FROM voucher_entries WHERE voucher_id IN (:first, :second) AND id <= :lastId').run({
    first,
    second,
    lastId,
  })
}

/** A document supports a booking, not a number. A source that both vouchers have stays with both. */
function swapSourceLinks(db: DatabaseSync, first: number, second: number): void {
  db.prepare(
    `UPDATE OR IGNORE voucher_source_links SET voucher_id = iif(voucher_id = :first, :second, :first)
     WHERE voucher_id IN (:first, :second)`,
  ).run({ first, second })
}
