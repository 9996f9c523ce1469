/*
 * Turns the unknown payload of each subject and auxiliary item command into typed fields, or
 * refuses it with a message for the user. Each function first makes sure that the payload is a
 * record and then reads the fields it needs, ignoring others. Only the form is judged here:
 * whether a parent exists or a category is known is left to the services. In updates, undefined
 * means that the stored value is kept.
 */
import type { NewSubject, SubjectChanges } from '../../services/accounts/accountSetup.ts'
import {
  normalizeCodeLikeField,
  normalizeOptionalCodeLikeField,
  readLedgerId,
} from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeBooleanField,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
  normalizeStringArray,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'

export function normalizeListSubjectsPayload(payload: unknown): { ledgerId: number } {
  return { ledgerId: readLedgerId(asCommandPayloadRecord(payload, '查询科目 payload 格式不正确')) }
}

export function normalizeSearchSubjectsPayload(payload: unknown): { ledgerId: number; keyword: string } {
  const fields = asCommandPayloadRecord(payload, '查询科目 payload 格式不正确')
  // Read like a code, so the number 1002 is accepted as a keyword as well as the string.
  return { ledgerId: readLedgerId(fields), keyword: normalizeCodeLikeField(fields.keyword, 'keyword') }
}

export function normalizeCreateSubjectPayload(payload: unknown): NewSubject {
  const fields = asCommandPayloadRecord(payload, '创建科目 payload 格式不正确')
  // A parentCode of null is let through for the service to refuse with its own message; a missing
  // one fails here. Categories default to an empty list, while the item ids may stay undefined.
  return {
    ledgerId: readLedgerId(fields),
    parentCode: fields.parentCode === null ? null : normalizeCodeLikeField(fields.parentCode, 'parentCode'),
    code: normalizeCodeLikeField(fields.code, 'code'),
    name: normalizeStringField(fields.name, 'name', '科目名称不能为空'),
    auxiliaryCategories: readAuxiliaryCategories(fields) ?? [],
    customAuxiliaryItemIds: readCustomItemIds(fields),
    isCashFlow: normalizeBooleanField(fields.isCashFlow, 'isCashFlow'),
  }
}

export function normalizeUpdateSubjectPayload(payload: unknown): SubjectChanges {
  const fields = asCommandPayloadRecord(payload, '更新科目 payload 格式不正确')
  // The flag is normalised only when present, because an absent one has to stay undefined and keep
  // the stored value. Null is present and is read as false.
  return {
    subjectId: normalizePositiveInteger(fields.subjectId, 'subjectId', '缺少科目 subjectId'),
    name: normalizeOptionalStringField(fields.name, 'name'),
    auxiliaryCategories: readAuxiliaryCategories(fields),
    customAuxiliaryItemIds: readCustomItemIds(fields),
    isCashFlow:
      fields.isCashFlow === undefined ? undefined : normalizeBooleanField(fields.isCashFlow, 'isCashFlow'),
  }
}

export function normalizeDeleteSubjectPayload(payload: unknown): { subjectId: number } {
  const fields = asCommandPayloadRecord(payload, '科目 payload 格式不正确')
  return { subjectId: normalizePositiveInteger(fields.subjectId, 'subjectId', '缺少科目 subjectId') }
}

export function normalizeListAuxiliaryItemsPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '查询辅助核算 payload 格式不正确')
  // A blank category becomes undefined, which asks for the items of all categories.
  return {
    ledgerId: readLedgerId(fields),
    category: normalizeOptionalStringField(fields.category, 'category'),
  }
}

export function normalizeCreateAuxiliaryItemPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '创建辅助核算 payload 格式不正确')
  // The category merely has to be non-blank here: 'Customer' with a capital passes and is refused
  // later by the service.
  return {
    ledgerId: readLedgerId(fields),
    category: normalizeStringField(fields.category, 'category', '辅助核算类别不能为空'),
    code: normalizeCodeLikeField(fields.code, 'code'),
    name: normalizeStringField(fields.name, 'name', '辅助核算名称不能为空'),
  }
}

export function normalizeUpdateAuxiliaryItemPayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '更新辅助核算 payload 格式不正确')
  // Only the id is required. An empty code means no change, but a code of a single space is an
  // error.
  return {
    id: normalizePositiveInteger(fields.id, 'id', '缺少辅助核算 id'),
    code: normalizeOptionalCodeLikeField(fields.code, 'code'),
    name: normalizeOptionalStringField(fields.name, 'name'),
  }
}

export function normalizeDeleteAuxiliaryItemPayload(payload: unknown): { id: number } {
  const fields = asCommandPayloadRecord(payload, '删除辅助核算 payload 格式不正确')
  return { id: normalizePositiveInteger(fields.id, 'id', '缺少 id') }
}

/**
 * Keeps a missing list apart from an empty one. In an update, undefined leaves the categories
 * alone and [] removes them all; a create turns undefined into [].
 */
function readAuxiliaryCategories({ auxiliaryCategories }: Record<string, unknown>): string[] | undefined {
  return auxiliaryCategories === undefined
    ? undefined
    : normalizeStringArray(auxiliaryCategories, 'auxiliaryCategories')
}

/**
 * Undefined is passed on for creates as well as updates. A list is checked item by item: '7' is
 * accepted as 7, while 0 is refused.
 */
function readCustomItemIds({ customAuxiliaryItemIds }: Record<string, unknown>): number[] | undefined {
  return customAuxiliaryItemIds === undefined
    ? undefined
    : normalizePositiveIntegerArray(customAuxiliaryItemIds, 'customAuxiliaryItemIds')
}
