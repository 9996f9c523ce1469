/*
 * Turns the untyped payloads of the login and user commands into typed requests, or throws on the
 * first field that does not fit. Nothing here touches the database: whether a user or ledger
 * exists is found out later. In an update undefined means that the field stays as it is, and the
 * update command relies on this to tell whether there is anything to change; creation fills in
 * empty values instead.
 */
import type { UserPermissions } from '../../../shared/contracts/permissions.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import { type NewUser, toPermissions, type UserChanges } from '../../services/users/userAccounts.ts'
import {
  asCommandPayloadRecord,
  normalizeBooleanField,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'

export function normalizeLoginPayload(payload: unknown): { username: string; password: string } {
  const fields = asCommandPayloadRecord(payload, '登录 payload 格式不正确')
  return {
    username: normalizeStringField(fields.username, 'username', '账号不能为空'),
    password: normalizePassword(fields.password),
  }
}

/**
 * Without permissions or ledgers the new user starts with none, while name, full name and password
 * must be given.
 */
export function normalizeCreateUserPayload(payload: unknown): NewUser & { ledgerIds: number[] } {
  const fields = asCommandPayloadRecord(payload, '创建用户 payload 格式不正确')
  return {
    username: normalizeStringField(fields.username, 'username', '用户名不能为空'),
    realName: normalizeStringField(fields.realName, 'realName', '姓名不能为空'),
    password: normalizePassword(fields.password),
    permissions: normalizePermissions(fields.permissions) ?? {},
    ledgerIds: normalizeLedgerIds(fields.ledgerIds) ?? [],
  }
}

/**
 * Ledgers stand beside the changes because they are stored separately. Undefined keeps the present
 * ones, an empty list removes them.
 */
export interface UpdateUserRequest {
  userId: number
  changes: UserChanges
  ledgerIds: number[] | undefined
}

/**
 * Takes id before userId, while the deletion does the reverse: of { userId: 99, id: 1 } an update
 * reads 1 and a deletion 99. A null password is refused, not taken as left out.
 */
export function normalizeUpdateUserPayload(payload: unknown): UpdateUserRequest {
  const fields = asCommandPayloadRecord(payload, '更新用户 payload 格式不正确')
  return {
    userId: normalizePositiveInteger(fields.id ?? fields.userId, 'id', '缺少用户 id'),
    changes: {
      isAdmin: normalizeGivenFlag(fields.isAdmin, 'isAdmin'),
      isEnabled: normalizeGivenFlag(fields.isEnabled, 'isEnabled'),
      realName: normalizeOptionalStringField(fields.realName, 'realName'),
      password: fields.password === undefined ? undefined : normalizePassword(fields.password),
      permissions: normalizePermissions(fields.permissions),
    },
    ledgerIds: normalizeLedgerIds(fields.ledgerIds),
  }
}

export function normalizeDeleteUserPayload(payload: unknown): number {
  const fields = asCommandPayloadRecord(payload, '删除用户 payload 格式不正确')
  return normalizePositiveInteger(fields.userId ?? fields.id, 'userId', '缺少用户 userId')
}

/** A password counts as typed, blanks included; the empty text is no password. */
function normalizePassword(value: unknown): string {
  if (typeof value === 'string') return value
  throw invalid('password 必须为字符串', { field: 'password' })
}

/**
 * Null counts as not given. Only text is converted here; other values go on to toPermissions as
 * they are, so { audit: 'false', voucher_entry: 1 } ends as audit false and voucher_entry true.
 */
function normalizePermissions(value: unknown): UserPermissions | undefined {
  if (value == null) return undefined
  if (!isRecord(value)) throw invalid('permissions 必须为对象', { field: 'permissions' })
  // Taken by its truth, the text "false" would grant the right.
  const entries = Object.entries(value).map(([key, granted]) => [
    key,
    typeof granted === 'string' ? normalizeBooleanField(granted, `permissions.${key}`) : granted,
  ])
  return toPermissions(Object.fromEntries(entries))
}

/**
 * Unlike for permissions, null is not taken as left out but goes to the array check.
 */
function normalizeLedgerIds(value: unknown): number[] | undefined {
  return value === undefined ? undefined : normalizePositiveIntegerArray(value, 'ledgerIds')
}

/**
 * Null is passed on and reads as false, so isEnabled null asks to disable the user.
 */
function normalizeGivenFlag(value: unknown, field: string): boolean | undefined {
  return value === undefined ? undefined : normalizeBooleanField(value, field)
}
