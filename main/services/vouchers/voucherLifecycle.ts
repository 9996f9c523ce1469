/*
 * Stores new vouchers and replaces the content of existing ones. Both ways first prepare the raw
 * entries, so refused input stops before a write, and then write the head before the entries.
 * Creating looks up a number just before the insert and starts over when that number turns out to
 * be taken. insertVoucher is the shared lower step for a caller that already has a number and
 * prepared entries, and it alone decides whether the voucher is posted at once.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { SavedVoucher, VoucherEntryInput } from '../../../shared/contracts/requests/voucher.ts'
import { POSTED, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'
import { withLaterJanuariesFollowing } from '../closing/laterJanuaries.ts'
import { getNextVoucherNumber } from './voucherCatalog.ts'
import { type PreparedVoucherEntry, prepareVoucherEntries } from './voucherEntries.ts'

/**
 * Counts the first try too: four conflicts are survived, the fifth ends in an error.
 */
const NUMBERING_ATTEMPTS = 5

export interface VoucherCreateInput {
  ledgerId: number
  /** The month of the date. */
  period: string
  /**
   * Not compared with the period here, so the caller keeps the two in step, such as 2026-01-15
   * with 2026-01.
   */
  voucherDate: string
  /**
   * Left out or blank, it is stored as 记.
   */
  voucherWord?: string
  isCarryForward?: boolean
  entries: VoucherEntryInput[]
  creatorId: number
  /** A carry-forward voucher is then posted at once, its creator being auditor and bookkeeper too. */
  allowSameMakerAuditor: boolean
}

type VoucherHead = Omit<VoucherCreateInput, 'entries'> & { voucherNumber: number }

/**
 * The ledger serves to prepare the entries, while the voucher itself is found by its id alone.
 */
export interface VoucherUpdateInput {
  voucherId: number
  ledgerId: number
  period: string
  voucherDate: string
  entries: VoucherEntryInput[]
}

/** Stores a new voucher under the next number of its period. */
export function createVoucherWithEntries(db: DatabaseSync, input: VoucherCreateInput): SavedVoucher {
  // Done once, outside the loop: the entries do not depend on the number, and an error in them
  // must not be retried.
  const entries = prepareVoucherEntries(db, input.ledgerId, input.entries)
  for (let attempt = 1; attempt <= NUMBERING_ATTEMPTS; attempt += 1) {
    try {
      // Read again on each attempt, because after a conflict the earlier number is out of date.
      // The word plays no part in the choice.
      const voucherNumber = getNextVoucherNumber(db, input.ledgerId, input.period)
      return insertVoucher(db, { ...input, voucherNumber }, entries)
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
  // Keeps the old entries if anything fails, be it a number conflict in the new period or an
  // insert.
  nestedTransaction(db, () => {
    db.prepare(
      `UPDATE vouchers SET period = ?, voucher_date = ?, updated_at = datetime('now') WHERE id = ?`,
    ).run(period, voucherDate, voucherId)
    // The entries are new rows afterwards. Columns that insertEntries does not list, such as the
    // auxiliary item, are not carried over.
    db.prepare('DELETE FROM voucher_entries WHERE voucher_id = ?').run(voucherId)
    insertEntries(db, voucherId, entries)
  })
}

/**
 * Goes by SQLite's message, which names the table and columns. A conflict in voucher_entries does
 * not match, as that name does not contain "vouchers".
 */
export function isVoucherNumberConflictError(error: unknown): boolean {
  return (
    error instanceof Error &&
    error.message.includes('UNIQUE constraint failed') &&
    error.message.includes('vouchers')
  )
}

/** Stores a voucher under the given number, all of it or nothing. Its entries are taken as they are. */
export function insertVoucher(
  db: DatabaseSync,
  head: VoucherHead,
  entries: readonly PreparedVoucherEntry[],
): SavedVoucher {
  const isPosted = head.isCarryForward === true && head.allowSameMakerAuditor
  // Only a voucher that is posted at once is handed on; for the others the list is empty.
  return withLaterJanuariesFollowing(db, isPosted ? [head] : [], () => {
    const saved = insertHead(db, head, isPosted)
    insertEntries(db, saved.voucherId, entries)
    return saved
  })
}

function insertHead(db: DatabaseSync, head: VoucherHead, isPosted: boolean): SavedVoucher {
  const { ledgerId, period, voucherDate, voucherNumber, creatorId } = head
  const status = isPosted ? POSTED : UNAUDITED
  // The approver is bound once and fills both auditor and bookkeeper, null for an unposted
  // voucher.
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
    voucherWord: head.voucherWord?.trim() || '记',
    status,
    creatorId,
    approverId: isPosted ? creatorId : null,
    isCarryForward: Number(head.isCarryForward === true),
  })
  return { voucherId: Number(lastInsertRowid), voucherNumber, status }
}

function insertEntries(db: DatabaseSync, voucherId: number, entries: readonly PreparedVoucherEntry[]): void {
  const insert = prepareOnce(
    db,
    `INSERT INTO voucher_entries
       (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount, cash_flow_item_id)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  )
  // The order of the array becomes row_order, from 1 without gaps.
  for (const [index, entry] of entries.entries()) {
    const { summary, subjectCode, debitCents, creditCents, cashFlowItemId } = entry
    insert.run(voucherId, index + 1, summary, subjectCode, debitCents, creditCents, cashFlowItemId)
  }
}
