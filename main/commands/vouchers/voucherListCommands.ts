/*
 * Reads vouchers for the command layer: the summaries of a ledger, the entries of one voucher, and
 * one unaudited voucher as a payload for editing. Each command runs inside withCommandResult and
 * checks access to the ledger before it returns anything from it. Where the request names only a
 * voucher, its ledger has to be looked up first, so that lookup comes before the access check. The
 * export goes through loadEditPayload and writes a file only when a path is given.
 */
import type {
  UpdateVoucherPayload,
  VoucherEntryRow,
  VoucherStatus,
  VoucherSummaryRow,
} from '../../../shared/contracts/requests/voucher.ts'
import { amountText } from '../../../shared/money.ts'
import { UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { writeUserFile } from '../../files/userFile.ts'
import { type CommandError, invalid, refusal } from '../../runtime/commandError.ts'
import {
  getVoucherLedgerId,
  listVoucherEntries,
  listVoucherSummariesInTurns,
} from '../../services/vouchers/voucherCatalog.ts'
import {
  requireCommandActor,
  requireCommandLedgerAccess,
  requireCommandPermission,
} from '../framework/authz.ts'
import { normalizeCliPayloadFilePath } from '../framework/payloadFilePath.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  normalizeExportVoucherEditPayload,
  normalizeVoucherIdPayload,
  normalizeVoucherListPayload,
} from './voucherPayloads.ts'
import { ensureVoucherPeriod } from './voucherPeriod.ts'

/** What `voucher update` takes back, with the period for the eye. */
export type VoucherEditPayload = UpdateVoucherPayload & { period: string }

export const listVouchersCommand: Command<VoucherSummaryRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const query = normalizeVoucherListPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, query.ledgerId)
    return listVoucherSummariesInTurns(context.db, query)
  })

/**
 * The payload names no ledger, which fixes the order: an actor is required before the database is
 * asked, the voucher yields its ledger, and the entries are read only once access to that ledger
 * is granted.
 */
export const getVoucherEntriesCommand: Command<VoucherEntryRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { voucherId } = normalizeVoucherIdPayload(payload)
    requireCommandActor(context.actor)
    const ledgerId = getVoucherLedgerId(context.db, voucherId)
    if (ledgerId === null) throw voucherNotFound(voucherId)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listVoucherEntries(context.db, voucherId)
  })

/** An unaudited voucher in the form in which it can be changed by hand and sent back, as a file if one is named. */
export const exportVoucherEditPayloadCommand: Command<{ payload: VoucherEditPayload; filePath?: string }> = (
  context,
  request,
) =>
  withCommandResult(context, async () => {
    requireCommandPermission(context.actor, 'voucher_entry')
    const { voucherId, filePath } = normalizeExportVoucherEditPayload(request)
    const payload = loadEditPayload(context, voucherId)
    if (!filePath) return { payload }
    const openedPath = normalizeCliPayloadFilePath(filePath)
    await writeUserFile(context.runtime, openedPath, `${JSON.stringify(payload, null, 2)}\n`)
    // Returns the normalized path that was written, not the text the caller sent.
    return { payload, filePath: openedPath }
  })

function loadEditPayload(context: CommandContext, voucherId: number): VoucherEditPayload {
  const voucher = context.db
    .prepare('SELECT ledger_id, period, voucher_date, status FROM vouchers WHERE id = ?')
    .get(voucherId) as
    | { ledger_id: number; period: string; voucher_date: string; status: VoucherStatus }
    | undefined
  if (!voucher) throw voucherNotFound(voucherId)
  const { ledger_id: ledgerId, period, voucher_date: voucherDate, status } = voucher
  // Access comes before the status and period checks, so a user without it is refused before those
  // can answer about the voucher.
  requireCommandLedgerAccess(context.db, context.actor, ledgerId)
  if (status !== UNAUDITED) throw invalid('仅未审核凭证可导出编辑载荷')
  ensureVoucherPeriod(context, ledgerId, voucherDate, 'date')
  const entries = listVoucherEntries(context.db, voucherId).map((entry) => ({
    summary: entry.summary,
    subjectCode: entry.subject_code,
    debitAmount: formatAmountCents(entry.debit_amount),
    creditAmount: formatAmountCents(entry.credit_amount),
    cashFlowItemId: entry.cash_flow_item_id,
  }))
  // The period must stay the month of voucherDate: normalizeVoucherDateField refuses the payload
  // if someone moves the date from 2026-01-09 to 2026-02-09 and leaves the period at 2026-01.
  return { voucherId, ledgerId, period, voucherDate, entries }
}

/** As short as one would type it: 1, 1.2, 0.05. */
function formatAmountCents(cents: number): string {
  // The match may start at the point, so 100.00 becomes 100 and 1.20 becomes 1.2. It counts on
  // decimals being there: a bare 100 would be cut to 1.
  return amountText(cents, { grouped: false }).replace(/\.?0+$/, '')
}

function voucherNotFound(voucherId: number): CommandError {
  return refusal('NOT_FOUND', '凭证不存在', { voucherId })
}
