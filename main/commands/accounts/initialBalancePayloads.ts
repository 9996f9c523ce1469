/*
 * Turns the untyped payloads for opening balances into a ledger id, a period and typed entries.
 * Amounts are only brought into text form here; limits, decimals and the rule against two filled
 * sides are left to the service.
 */
import { invalid } from '../../runtime/commandError.ts'
import type { InitialBalanceInput } from '../../services/accounts/initialBalance.ts'
import { normalizeCodeLikeField, readLedgerPeriod } from '../framework/payloadFields.ts'
import { asCommandPayloadRecord, normalizeAmountText } from '../framework/payloadNormalizers.ts'

export function normalizeListInitialBalancesPayload(payload: unknown) {
  return readLedgerPeriod(asCommandPayloadRecord(payload, '查询期初余额 payload 格式不正确'))
}

export function normalizeSaveInitialBalancesPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '保存期初余额 payload 格式不正确')
  // Read before the entries, so a missing ledger or period is reported ahead of any faulty row.
  const place = readLedgerPeriod(fields)
  if (!Array.isArray(fields.entries)) {
    throw invalid('entries 必须为数组', { field: 'entries' })
  }
  return { ...place, entries: fields.entries.map(readEntry) }
}

function readEntry(entry: unknown, index: number): InitialBalanceInput {
  // Messages count rows from 1: the entry at index 1 is reported as row 2.
  const row = index + 1
  const fields = asCommandPayloadRecord(entry, `第 ${row} 行期初余额格式不正确`, { row })
  // `??` passes over null and undefined only, so an empty `debitAmount` still hides a filled
  // `debit`. Errors name the long field even if the short one was sent.
  return {
    subjectCode: normalizeCodeLikeField(fields.subjectCode, 'subjectCode'),
    debitAmount: normalizeAmountText(fields.debitAmount ?? fields.debit, 'debitAmount'),
    creditAmount: normalizeAmountText(fields.creditAmount ?? fields.credit, 'creditAmount'),
  }
}
