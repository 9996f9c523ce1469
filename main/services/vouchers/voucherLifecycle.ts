import type { DatabaseSync } from 'node:sqlite'
import type { SavedVoucher, VoucherEntryInput } from '../../../shared/contracts/requests/voucher.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'
import { getNextVoucherNumber } from './voucherCatalog.ts'
import { type PreparedVoucherEntry, prepareVoucherEntries } from './voucherEntries.ts'

const NUMBERING_ATTEMPTS = 5

export interface VoucherCreateInput {
  ledgerId: number
  /** The month of the date. */
  period: string
  voucherDate: string
  voucherWord?: string
  isCarryForward?: boolean
  entries: VoucherEntryInput[]
  creatorId: number
  /** A carry-forward voucher is then posted at once, its creator being auditor and bookkeeper too. */
  allowSameMakerAuditor: boolean
}

export interface VoucherUpdateInput {
  voucherId: number
  ledgerId: number
  period: string
  voucherDate: string
  entries: VoucherEntryInput[]
}

/** Stores a new voucher under the next number of its period. */
export function createVoucherWithEntries(db: DatabaseSync, input: VoucherCreateInput): SavedVoucher {
  const entries = prepareVoucherEntries(db, input.ledgerId, input.entries)
  for (let attempt = 1; attempt <= NUMBERING_ATTEMPTS; attempt += 1) {
    try {
      return nestedTransaction(db, () => insertVoucher(db, input, entries))
    } catch (error) {
      if (!isVoucherNumberConflictError(error)) throw error
    }
  }
  throw new Error('凭证编号冲突，请重试')
}

/**
 * Replaces date and entries; word, number and status stay. Fails with the conflict of the database when another
 * voucher of the new period already has that word and number.
 */
export function updateVoucherWithEntries(db: DatabaseSync, input: VoucherUpdateInput): void {
  const { voucherId, ledgerId, period, voucherDate } = input
  const entries = prepareVoucherEntries(db, ledgerId, input.entries)
  nestedTransaction(db, () => {
    db.prepare(
      `UPDATE vouchers SET period = ?, voucher_date = ?, updated_at = datetime('now') WHERE id = ?`,
    ).run(period, voucherDate, voucherId)
    db.prepare('DELETE FROM voucher_entries WHERE voucher_id = ?').run(voucherId)
    insertEntries(db, voucherId, entries)
  })
}

export function isVoucherNumberConflictError(error: unknown): boolean {
  return (
    error instanceof Error &&
    error.message.includes('UNIQUE constraint failed') &&
    error.message.includes('vouchers')
  )
}

function insertVoucher(
  db: DatabaseSync,
  input: VoucherCreateInput,
  entries: readonly PreparedVoucherEntry[],
): SavedVoucher {
  const { ledgerId, period, voucherDate, creatorId } = input
  const isCarryForward = input.isCarryForward === true
  const isPosted = isCarryForward && input.allowSameMakerAuditor
  const voucherNumber = getNextVoucherNumber(db, ledgerId, period)
  const status = isPosted ? 2 : 0
  const { lastInsertRowid } = prepareOnce(
    db,
    `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number, voucher_word, status,
       creator_id, auditor_id, bookkeeper_id, is_carry_forward, updated_at)
     VALUES (:ledgerId, :period, :voucherDate, :voucherNumber, :voucherWord, :status,
       :creatorId, :approverId, :approverId, :isCarryForward, datetime('now'))`,
  ).run({
    ledgerId,
    period,
    voucherDate,
    voucherNumber,
    voucherWord: input.voucherWord?.trim() || '记',
    status,
    creatorId,
    approverId: isPosted ? creatorId : null,
    isCarryForward: Number(isCarryForward),
  })
  const voucherId = Number(lastInsertRowid)
  insertEntries(db, voucherId, entries)
  return { voucherId, voucherNumber, status }
}

function insertEntries(db: DatabaseSync, voucherId: number, entries: readonly PreparedVoucherEntry[]): void {
  const insert = prepareOnce(
    db,
    `INSERT INTO voucher_entries
       (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount, cash_flow_item_id)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  )
  for (const [index, entry] of entries.entries()) {
    const { summary, subjectCode, debitCents, creditCents, cashFlowItemId } = entry
    insert.run(voucherId, index + 1, summary, subjectCode, debitCents, creditCents, cashFlowItemId)
  }
}
