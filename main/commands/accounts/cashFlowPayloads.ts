/*
 * Turns the untyped payloads of the cash flow commands into typed fields. Each normalizer first
 * requires a record, with a message for its own operation, and then reads the ids and rule fields
 * from it. Only the form is checked here: subject 9 or direction INFLOW passes as text and is
 * refused later by the service.
 */
import type { CashFlowMappingInput } from '../../services/accounts/cashFlowMappingRules.ts'
import { normalizeCodeLikeField, readLedgerId } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizePositiveInteger,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'

export function normalizeListCashFlowItemsPayload(payload: unknown): { ledgerId: number } {
  return { ledgerId: readLedgerId(asCommandPayloadRecord(payload, '查询现金流项目 payload 格式不正确')) }
}

export function normalizeListCashFlowMappingsPayload(payload: unknown): { ledgerId: number } {
  return { ledgerId: readLedgerId(asCommandPayloadRecord(payload, '查询现金流映射 payload 格式不正确')) }
}

export function normalizeCreateCashFlowMappingPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '创建现金流映射 payload 格式不正确')
  return { ledgerId: readLedgerId(fields), ...readRule(fields) }
}

export function normalizeUpdateCashFlowMappingPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '更新现金流映射 payload 格式不正确')
  // No ledger id is returned, because the update command takes it from the stored rule.
  return { id: normalizePositiveInteger(fields.id, 'id', '缺少现金流映射 id'), ...readRule(fields) }
}

export function normalizeDeleteCashFlowMappingPayload(payload: unknown): { id: number } {
  const fields = asCommandPayloadRecord(payload, '删除现金流映射 payload 格式不正确')
  return { id: normalizePositiveInteger(fields.id, 'id', '缺少 id') }
}

/**
 * Shared by create and update, so both refuse bad input in the same words. The fields are read in
 * this order and the first fault throws, so later faults in the same payload stay unreported.
 */
function readRule(fields: Record<string, unknown>): CashFlowMappingInput {
  return {
    subjectCode: normalizeCodeLikeField(fields.subjectCode, 'subjectCode'),
    counterpartSubjectCode: normalizeCodeLikeField(fields.counterpartSubjectCode, 'counterpartSubjectCode'),
    entryDirection: normalizeStringField(fields.entryDirection, 'entryDirection'),
    cashFlowItemId: normalizePositiveInteger(
      fields.cashFlowItemId,
      'cashFlowItemId',
      '缺少现金流量项目 cashFlowItemId',
    ),
  }
}
