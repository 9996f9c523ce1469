/*
 * Turns the untyped payloads of the closing commands into typed input and throws at the first
 * thing that does not fit. A payload is first read as a record, with a message that names the
 * request, and its fields are then read one at a time from that record.
 */
import type {
  CarryForwardRuleInput,
  CarryForwardScope,
} from '../../../shared/contracts/requests/carryForward.ts'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { invalid } from '../../runtime/commandError.ts'
import { normalizeCodeLikeField, readLedgerId, readLedgerPeriod } from '../framework/payloadFields.ts'
import { asCommandPayloadRecord, normalizeBooleanField } from '../framework/payloadNormalizers.ts'

export function normalizeLedgerPeriodPayload(payload: unknown, message: string): LedgerPeriod {
  return readLedgerPeriod(asCommandPayloadRecord(payload, message))
}

export function normalizeLedgerIdPayload(payload: unknown): { ledgerId: number } {
  return { ledgerId: readLedgerId(asCommandPayloadRecord(payload, '查询损益结转规则 payload 格式不正确')) }
}

export function normalizeCarryForwardRulesPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '保存损益结转规则 payload 格式不正确')
  // Checked before the ledger id is read, so a payload that lacks both is refused for its rules.
  // An empty array passes and gives no rules.
  if (!Array.isArray(fields.rules)) throw invalid('rules 必须为数组', { field: 'rules' })
  return { ledgerId: readLedgerId(fields), rules: fields.rules.map(readRule) }
}

export function normalizeCarryForwardExecutePayload(payload: unknown): CarryForwardScope {
  const fields = asCommandPayloadRecord(payload, '损益结转 payload 格式不正确')
  return {
    ...readLedgerPeriod(fields),
    includeUnpostedVouchers: normalizeBooleanField(fields.includeUnpostedVouchers, 'includeUnpostedVouchers'),
  }
}

function readRule(rule: unknown, index: number): CarryForwardRuleInput {
  // Rows are counted from 1 for the user: the rule at index 0 is reported as 第 1 条, with { row: 1
  // } beside the message.
  const row = index + 1
  const fields = asCommandPayloadRecord(rule, `第 ${row} 条损益结转规则格式不正确`, { row })
  return {
    fromSubjectCode: normalizeCodeLikeField(fields.fromSubjectCode, 'fromSubjectCode'),
    toSubjectCode: normalizeCodeLikeField(fields.toSubjectCode, 'toSubjectCode'),
  }
}
