import { AUDIT_LOG_STATES } from '../../../shared/contracts/auditLog.ts'
import type { AuditLogFilters } from '../../../shared/contracts/requests/auditLog.ts'
import { isPositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'

const MAX_TEXT_LENGTH = 200
const MAX_AUDIT_LOG_LIMIT = 1000

type Check = (value: unknown) => boolean

const CHECKS: Record<keyof AuditLogFilters, Check> = {
  ledgerId: isPositiveInteger,
  userId: isPositiveInteger,
  limit: (value) => isPositiveInteger(value) && value <= MAX_AUDIT_LOG_LIMIT,
  module: isShortText,
  action: isShortText,
  keyword: isShortText,
  operationId: isShortText,
  status: (value) => (AUDIT_LOG_STATES as readonly unknown[]).includes(value),
  startTime: isTimeWithZone,
  endTime: isTimeWithZone,
  cursor: (value) =>
    isRecord(value) &&
    (isTimeWithZone(value.createdAt) || isStoredTime(value.createdAt)) &&
    Number.isSafeInteger(value.id) &&
    value.id !== 0,
}

/** Refuses filters that would silently select something else than what was asked for. */
export function validateAuditLogFilters(filters: unknown): asserts filters is AuditLogFilters {
  const isSound =
    isRecord(filters) &&
    Object.entries(CHECKS).every(([name, check]) => filters[name] === undefined || check(filters[name])) &&
    !isReversed(filters as AuditLogFilters)
  if (!isSound) throw invalid('操作日志筛选条件无效')
}

/** The instant of a validated time in the one form that SQLite reads like every stored time. */
export function toInstantText(time: string): string {
  return new Date(isStoredTime(time) ? `${time.replace(' ', 'T')}Z` : time).toISOString()
}

function isReversed({ startTime, endTime }: AuditLogFilters): boolean {
  return startTime !== undefined && endTime !== undefined && Date.parse(startTime) > Date.parse(endTime)
}

function isShortText(value: unknown): boolean {
  return typeof value === 'string' && value.length <= MAX_TEXT_LENGTH
}

function isTimeWithZone(value: unknown): boolean {
  return (
    typeof value === 'string' &&
    /^\d{4}-\d{2}-\d{2}T.+(?:Z|[+-]\d{2}:\d{2})$/.test(value) &&
    !Number.isNaN(Date.parse(value))
  )
}

/** Rows that the database itself dated carry UTC without a zone; only a cursor may repeat that form. */
function isStoredTime(value: unknown): boolean {
  return (
    typeof value === 'string' &&
    /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}:\d{2}$/.test(value) &&
    !Number.isNaN(Date.parse(`${value.replace(' ', 'T')}Z`))
  )
}
