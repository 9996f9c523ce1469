/*
 * Works out, writes and checks the voucher that empties a month's profit and loss subjects into
 * their targets. The preview is the base of the rest: execution stores its lines, and the check
 * before a close reads its need for a voucher and the vouchers found. Statuses steer it all, as
 * unaudited vouchers are replaced, audited or posted ones block a new run, and only a posted one
 * satisfies the close. Nothing is kept between calls, so each call sums the month again.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  CarryForwardExecutionResult,
  CarryForwardPreview,
  CarryForwardScope,
  ExistingCarryForwardVoucher,
} from '../../../shared/contracts/requests/carryForward.ts'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { getPeriodDateRange, PERIOD_FORMAT_MESSAGE } from '../../../shared/periods.ts'
import { AUDITED, DELETED, POSTED, STATUS_TEXT, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { assertPeriodWritable } from '../ledgers/periodState.ts'
import { findSystemSetting } from '../settings/systemSettings.ts'
import { insertVoucher } from '../vouchers/voucherLifecycle.ts'
import { buildPreviewEntries, CARRY_FORWARD_SUMMARY, sumPreviewEntries } from './carryForwardLines.ts'
import { listPLCarryForwardRules, loadCarryForwardChart } from './carryForwardRules.ts'
import { sumMonthMovements } from './netAmounts.ts'
import { checkCarryForwardRules } from './ruleValidation.ts'

// All three run inside the caller's write transaction: reading the rules may store inherited ones.

const VOUCHER_WORD = '结'

/** The voucher that carries a month's profit and loss. Incomplete rules refuse it even when nothing was booked. */
export function previewPLCarryForward(
  db: DatabaseSync,
  { ledgerId, period, includeUnpostedVouchers = false }: CarryForwardScope,
): CarryForwardPreview {
  const chart = loadCarryForwardChart(db, ledgerId)
  // The voucher is dated on the last day of the month, 2028-02-29 for 2028-02. A period that gives
  // no range is refused here.
  const voucherDate = getPeriodDateRange(period)?.max
  if (!voucherDate) throw new Error(PERIOD_FORMAT_MESSAGE)
  const rules = listPLCarryForwardRules(db, ledgerId, chart)
  checkCarryForwardRules(chart, rules)
  // Carry-forward vouchers are left out of these sums. Were they counted, a posted one would bring
  // the month to zero, and it would look as if there had been nothing to carry.
  const entries = buildPreviewEntries(
    rules,
    sumMonthMovements(db, ledgerId, { period, includeUnpostedVouchers }),
  )
  const existingVouchers = getExistingCarryForwardVouchers(db, ledgerId, period)
  // Deleted vouchers do not block, and neither do unaudited ones, which an execution replaces. If
  // several block, the one with the lowest id gives the reason its status.
  const blocking = existingVouchers.find(({ status }) => status === AUDITED || status === POSTED)
  const required = entries.length > 0
  return {
    period,
    voucherDate,
    summary: CARRY_FORWARD_SUMMARY,
    voucherWord: VOUCHER_WORD,
    includeUnpostedVouchers,
    required,
    canExecute: required && !blocking,
    ...(blocking && {
      blockedReason: `当前期间已存在${STATUS_TEXT[blocking.status]}的损益结转凭证，禁止重跑`,
    }),
    totalDebit: sumPreviewEntries(entries, 'debitAmount'),
    totalCredit: sumPreviewEntries(entries, 'creditAmount'),
    entries,
    existingVouchers,
    draftVoucherIds: existingVouchers.filter(({ status }) => status === UNAUDITED).map(({ id }) => id),
  }
}

/** Writes that voucher in place of the month's unaudited ones. */
export function executePLCarryForward(
  db: DatabaseSync,
  { operatorId, ...scope }: CarryForwardScope & { operatorId: number },
): CarryForwardExecutionResult {
  const { ledgerId, period } = scope
  // All that can be refused about rules and sums is refused here, before any draft is touched.
  const { required, canExecute, voucherDate, entries, draftVoucherIds } = previewPLCarryForward(db, scope)
  if (!required) throw new Error('当前期间无可结转的损益金额')
  if (!canExecute) throw new Error('当前期间已存在已审核或已记账的损益结转凭证，禁止重跑')
  // A closed month may be previewed but not written to, so this is asked only on execution.
  assertPeriodWritable(db, ledgerId, period)
  // Removal and insertion belong together: if the new voucher is refused, the drafts must not be
  // lost.
  const saved = nestedTransaction(db, () => {
    // Must come before the number is taken. With a draft number 1 still there, its replacement
    // would become number 2.
    removeVouchers(db, draftVoucherIds)
    const head = {
      ledgerId,
      period,
      voucherDate,
      voucherNumber: getNextCarryForwardNumber(db, ledgerId, period),
      voucherWord: VOUCHER_WORD,
      isCarryForward: true,
      creatorId: operatorId,
      allowSameMakerAuditor: findSystemSetting(db, 'allow_same_maker_auditor') === '1',
    }
    // The preview's amounts are in cents already, so they only change their names.
    const lines = entries.map(({ summary, subjectCode, debitAmount, creditAmount }) => ({
      summary,
      subjectCode,
      debitCents: debitAmount,
      creditCents: creditAmount,
      cashFlowItemId: null,
    }))
    return insertVoucher(db, head, lines)
  })
  return { ...saved, voucherDate, removedDraftVoucherIds: draftVoucherIds }
}

/** A month with a result is closed only with a posted carry-forward voucher, whatever its amounts. */
export function assertPLCarryForwardCompleted(db: DatabaseSync, { ledgerId, period }: LedgerPeriod): void {
  // Unposted vouchers are not asked for, so a month whose only sales are drafts needs no
  // carry-forward and passes.
  const { required, existingVouchers } = previewPLCarryForward(db, { ledgerId, period })
  const statuses = new Set(existingVouchers.map(({ status }) => status))
  // A posted voucher settles it even if drafts or deleted ones lie beside it. After that the
  // furthest status picks the message, and a month with only deleted ones gets the last.
  if (!required || statuses.has(POSTED)) return
  if (statuses.has(AUDITED)) throw new Error('当前期间损益结转凭证尚未记账，不能结账')
  if (statuses.has(UNAUDITED)) throw new Error('当前期间损益结转凭证尚未审核、记账，不能结账')
  throw new Error('当前期间尚未执行损益结转，不能结账')
}

function getExistingCarryForwardVouchers(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
): ExistingCarryForwardVoucher[] {
  // Deleted vouchers are listed too, so callers have to look at the status.
  return db
    .prepare(
      `SELECT id, voucher_number AS voucherNumber, voucher_date AS voucherDate, status FROM vouchers
       WHERE ledger_id = ? AND period = ? AND is_carry_forward = 1 ORDER BY id`,
    )
    .all(ledgerId, period) as unknown as ExistingCarryForwardVoucher[]
}

/** The database removes a voucher's entries together with it. */
function removeVouchers(db: DatabaseSync, ids: readonly number[]): void {
  // The ids travel as one JSON array, which keeps the statement the same for any count. An empty
  // array removes nothing.
  db.prepare('DELETE FROM vouchers WHERE id IN (SELECT value FROM json_each(?))').run(JSON.stringify(ids))
}

/** This word is counted by itself, where other vouchers go on from the month's highest number. */
function getNextCarryForwardNumber(db: DatabaseSync, ledgerId: number, period: string): number {
  // Starts at 1 when the month has none. Numbers of deleted vouchers at the end are given again,
  // while gaps below the highest stay: after 1 and 3 comes 4.
  const { next } = db
    .prepare(
      `SELECT coalesce(max(voucher_number), 0) + 1 AS next FROM vouchers
       WHERE ledger_id = ? AND period = ? AND voucher_word = ? AND status <> ${DELETED}`,
    )
    .get(ledgerId, period, VOUCHER_WORD) as { next: number }
  return next
}
