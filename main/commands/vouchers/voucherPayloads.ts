/*
 * Turns the unknown payloads of the voucher commands into typed values or throws an error that
 * names the offending field. Each normalizer first makes sure it has a record and then reads it
 * field by field; the small helpers at the end are shared, so the same field fails with the same
 * message everywhere. Fields are evaluated in the order they are written, which decides the error
 * a payload with several faults gets. Optional fields come out as undefined when they are absent
 * or blank.
 */
import type {
  SaveVoucherPayload,
  UpdateVoucherPayload,
  VoucherListQuery,
  VoucherStatus,
} from '../../../shared/contracts/requests/voucher.ts'
import type { Fields } from '../../../shared/isRecord.ts'
import { isCalendarDate } from '../../../shared/periods.ts'
import { invalid } from '../../runtime/commandError.ts'
import { readLedgerId, readLedgerPeriod } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeBooleanField,
  normalizeOptionalPositiveInteger,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'
import type { CommandContext } from '../framework/types.ts'
import { normalizeVoucherEntriesField } from './voucherEntryPayloads.ts'
import { normalizeOptionalVoucherUserText } from './voucherUserText.ts'

/**
 * The ledger is read ahead of the rest because the entries need it: a cash-flow code is valid only
 * within its own ledger.
 */
export function normalizeSaveVoucherPayload(context: CommandContext, payload: unknown): SaveVoucherPayload {
  const fields = asVoucherRecord(payload)
  const ledgerId = readLedgerId(fields)
  return {
    ledgerId,
    voucherDate: normalizeVoucherDateField(fields),
    voucherWord: normalizeVoucherWordField(fields),
    isCarryForward: normalizeBooleanField(fields.isCarryForward, 'isCarryForward'),
    sourceRecordId: normalizeOptionalPositiveInteger(fields.sourceRecordId, 'sourceRecordId'),
    sourceFingerprint: normalizeOptionalStringField(fields.sourceFingerprint, 'sourceFingerprint'),
    entries: normalizeVoucherEntriesField(context, fields, ledgerId),
  }
}

/** Word, carry-forward flag and source stay as they were saved. */
export function normalizeUpdateVoucherPayload(
  context: CommandContext,
  payload: unknown,
): UpdateVoucherPayload {
  const fields = asVoucherRecord(payload)
  const ledgerId = readLedgerId(fields)
  // The voucher is asked for before the date, so a payload that lacks both is told about the
  // voucher. A word sent along is not looked at, not even for garbled text.
  return {
    ledgerId,
    voucherId: readVoucherId(fields),
    voucherDate: normalizeVoucherDateField(fields),
    entries: normalizeVoucherEntriesField(context, fields, ledgerId),
    basedOnEntryId: normalizeOptionalPositiveInteger(fields.basedOnEntryId, 'basedOnEntryId'),
  }
}

/** The ledger alone, so that access to it is checked before anything in it is looked up. */
export function extractLedgerIdFromVoucherPayload(payload: unknown): number {
  return readLedgerId(asVoucherRecord(payload))
}

export function normalizeVoucherPeriodPayload(payload: unknown): { ledgerId: number; period: string } {
  return readLedgerPeriod(asVoucherRecord(payload))
}

export function normalizeVoucherListPayload(payload: unknown): VoucherListQuery {
  const fields = asCommandPayloadRecord(payload, '凭证列表 payload 格式不正确')
  return {
    ledgerId: readLedgerId(fields),
    voucherId: normalizeOptionalPositiveInteger(fields.voucherId, 'voucherId'),
    period: normalizeOptionalStringField(fields.period, 'period'),
    dateFrom: normalizeOptionalStringField(fields.dateFrom, 'dateFrom'),
    dateTo: normalizeOptionalStringField(fields.dateTo, 'dateTo'),
    keyword: normalizeOptionalStringField(fields.keyword, 'keyword'),
    status: normalizeVoucherListStatus(fields.status),
  }
}

/**
 * Carries no ledger. A command that uses it has to find the ledger through the voucher before it
 * can check access.
 */
export function normalizeVoucherIdPayload(payload: unknown): { voucherId: number } {
  return { voucherId: readVoucherId(asVoucherRecord(payload)) }
}

/**
 * Neither removes duplicates nor limits the count; a command that needs exactly two different
 * vouchers checks that itself.
 */
export function normalizeVoucherIdsPayload(payload: unknown): { voucherIds: number[] } {
  return { voucherIds: readVoucherIds(asVoucherRecord(payload)) }
}

/** The action is still any text: the batch itself knows its actions. */
export function normalizeVoucherBatchPayload(payload: unknown) {
  // Has its own message for a payload that is no record, while the single-voucher and id-list
  // payloads share the one in asVoucherRecord.
  const fields = asCommandPayloadRecord(payload, '凭证批量操作 payload 格式不正确')
  return {
    action: normalizeStringField(fields.action, 'action', '缺少批量操作 action'),
    voucherIds: readVoucherIds(fields),
    reason: normalizeOptionalVoucherUserText(fields.reason, 'reason', '批量操作原因'),
    approvalTag: normalizeOptionalVoucherUserText(fields.approvalTag, 'approvalTag', '批量操作审批标记'),
  }
}

export function normalizeExportVoucherEditPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '导出凭证编辑载荷 payload 格式不正确')
  return {
    voucherId: readVoucherId(fields),
    filePath: normalizeOptionalStringField(fields.filePath, 'filePath'),
  }
}

function asVoucherRecord(payload: unknown): Fields {
  return asCommandPayloadRecord(payload, '凭证 payload 格式不正确')
}

function readVoucherId({ voucherId }: Fields): number {
  return normalizePositiveInteger(voucherId, 'voucherId', '缺少凭证 voucherId')
}

function readVoucherIds({ voucherIds }: Fields): number[] {
  return normalizePositiveIntegerArray(voucherIds, 'voucherIds')
}

/** A day of the calendar. A period given beside it must be its month. */
function normalizeVoucherDateField(fields: Fields): string {
  // The alias counts only if voucherDate is null or absent. An empty voucherDate beside a valid
  // date is still refused as missing.
  const received = fields.voucherDate ?? fields.date
  if (typeof received !== 'string' || !received.trim()) {
    throw invalid('缺少凭证日期字段 voucherDate（兼容别名 date）', {
      field: 'voucherDate',
      aliases: ['date'],
    })
  }
  const voucherDate = received.trim()
  // Checks the day as well as the form: 2025-02-30 and 2025-02-29 are refused, and so is 2025-3-5
  // without its zeros.
  if (!isCalendarDate(voucherDate)) {
    throw invalid('凭证日期格式不正确，必须为 YYYY-MM-DD', { field: 'voucherDate', received })
  }
  // A period that is no text is treated as not given, and so is a blank one.
  const period = typeof fields.period === 'string' ? fields.period.trim() : ''
  // The first seven characters are the month: 2025-03-05 gives 2025-03, so a period of 2025-04 is
  // refused. The period is only compared here and does not become part of the result.
  if (period && period !== voucherDate.slice(0, 7)) {
    throw invalid('payload.period 与凭证日期不一致', { period, voucherDate })
  }
  return voucherDate
}

/** Not only the usual words: what the user writes there is kept. */
function normalizeVoucherWordField({ voucherWord, word }: Fields): string | undefined {
  // As with the date, word is used only when voucherWord is null or absent.
  return normalizeOptionalVoucherUserText(voucherWord ?? word, 'voucherWord', '凭证字号')
}

function normalizeVoucherListStatus(received: unknown): VoucherListQuery['status'] {
  if (received == null) return undefined
  // Only text and numbers are turned into text. Without this test the list [1] would become '1'
  // and pass as a status.
  const isText = typeof received === 'string' || typeof received === 'number'
  const text = isText ? String(received).trim().toLowerCase() : undefined
  // An empty filter means the same as none, so undefined is returned and not status 0, which
  // Number('') would give.
  if (text === '') return undefined
  if (text === 'all') return 'all'
  // Tested as text before the conversion: ' 2 ' was trimmed to '2' and gives 2, while '02', '1.5'
  // and '-1' do not match and fall through to the error.
  if (text && /^[0-3]$/.test(text)) return Number(text) as VoucherStatus
  throw invalid('status 仅支持 0、1、2、3 或 all；默认不返回已删除凭证，status=all 可包含已删除凭证', {
    field: 'status',
    received,
    allowed: [0, 1, 2, 3, 'all'],
  })
}
