import type { DatabaseSync } from 'node:sqlite'
import type {
  VoucherNumberChange,
  VoucherNumberGroup,
  VoucherRenumberResult,
} from '../../../shared/contracts/requests/voucher.ts'
import { compareVoucherWords } from '../../../shared/vouchers/voucherOrder.ts'
import { DELETED, POSTED } from '../../../shared/vouchers/voucherStatus.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { type CommandError, invalid } from '../../runtime/commandError.ts'

/** A voucher of the period, whatever its status. */
export type VoucherNumberRow = Omit<VoucherNumberChange, 'oldNumber' | 'newNumber'> & {
  voucherNumber: number
}

/** The result that the period will have, and the new number of every voucher that is not deleted. */
export interface VoucherRenumberPlan extends VoucherRenumberResult {
  assignments: VoucherNumberChange[]
}

/** Closes the gaps: within each word the vouchers that are not deleted get the numbers from 1 on. */
export function renumberVoucherNumbers(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
): VoucherRenumberResult {
  const rows = listVoucherNumberRows(db, ledgerId, period)
  assertVoucherNumberRenumberAllowed(rows)
  const plan = buildVoucherNumberRenumberPlan(ledgerId, period, rows)
  if (plan.updatedCount > 0) applyVoucherNumberRenumberPlan(db, plan)
  const { assignments: _written, ...result } = plan
  return result
}

/** By word, and within a word in the order in which the vouchers get their numbers. */
export function listVoucherNumberRows(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
): VoucherNumberRow[] {
  return db
    .prepare(
      `SELECT id AS voucherId, voucher_word AS voucherWord, voucher_number AS voucherNumber, status,
         deleted_from_status AS deletedFromStatus
       FROM vouchers WHERE ledger_id = ? AND period = ?
       ORDER BY voucher_word, voucher_number, voucher_date, id`,
    )
    .all(ledgerId, period) as unknown as VoucherNumberRow[]
}

/** The number of a posted voucher stands in printed books; one that was deleted after posting can come back. */
export function assertVoucherNumberRenumberAllowed(rows: readonly VoucherNumberRow[]): void {
  const posted = rows.find(({ status }) => status === POSTED)
  if (posted) throw blockedBy(posted, '存在已记账凭证，不允许整理凭证号')
  const deleted = rows.find(
    ({ status, deletedFromStatus }) => status === DELETED && deletedFromStatus === POSTED,
  )
  if (deleted) throw blockedBy(deleted, '存在历史已记账的删除态凭证，不允许整理凭证号')
}

/** Takes the rows as they were listed. Deleted vouchers keep their numbers. */
export function buildVoucherNumberRenumberPlan(
  ledgerId: number,
  period: string,
  rows: readonly VoucherNumberRow[],
): VoucherRenumberPlan {
  const plans = [...Map.groupBy(rows, ({ voucherWord }) => voucherWord)]
    .sort(([left], [right]) => compareVoucherWords(left, right))
    .map(([word, wordRows]) => planWord(word, wordRows))
  const assignments = plans.flatMap((plan) => plan.assignments)
  const changes = assignments.filter(isChange)
  return {
    ledgerId,
    period,
    totalCount: assignments.length,
    updatedCount: changes.length,
    groups: plans.map(({ group }) => group),
    changes,
    assignments,
  }
}

function planWord(
  voucherWord: string,
  rows: readonly VoucherNumberRow[],
): { group: VoucherNumberGroup; assignments: VoucherNumberChange[] } {
  const assignments = rows
    .filter(({ status }) => status !== DELETED)
    .map(({ voucherNumber, ...voucher }, index) => ({
      ...voucher,
      oldNumber: voucherNumber,
      newNumber: index + 1,
    }))
  const activeCount = assignments.length
  const group = {
    voucherWord,
    totalCount: rows.length,
    activeCount,
    deletedCount: rows.length - activeCount,
    updatedCount: assignments.filter(isChange).length,
    firstNumber: activeCount > 0 ? 1 : null,
    lastNumber: activeCount || null,
  }
  return { group, assignments }
}

function isChange({ oldNumber, newNumber }: VoucherNumberChange): boolean {
  return oldNumber !== newNumber
}

/**
 * No two vouchers may share a number even for a moment, so all of them first move to negative numbers that
 * nothing else uses.
 */
function applyVoucherNumberRenumberPlan(db: DatabaseSync, { assignments }: VoucherRenumberPlan): void {
  nestedTransaction(db, () => {
    const write = db.prepare(
      `UPDATE vouchers SET voucher_number = ?, updated_at = datetime('now') WHERE id = ?`,
    )
    for (const [index, { voucherId }] of assignments.entries()) write.run(-1_000_000_001 - index, voucherId)
    for (const { voucherId, newNumber } of assignments) write.run(newNumber, voucherId)
  })
}

function blockedBy(
  { voucherId, voucherWord, voucherNumber }: VoucherNumberRow,
  message: string,
): CommandError {
  return invalid(message, { voucherId, voucherWord, voucherNumber })
}
