import { parsePositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { type ErrorDetails, invalid } from '../../runtime/commandError.ts'

// Payloads come from flags, files and windows. These type the common kinds of field, and refuse what doesn't fit.
// A feature whose fields have other rules, such as the books, reads them in its own way.

export function asCommandPayloadRecord(
  value: unknown,
  message: string,
  details: ErrorDetails | null = null,
): Record<string, unknown> {
  if (!isRecord(value)) throw invalid(message, details)
  return value
}

export function normalizePositiveInteger(
  value: unknown,
  field: string,
  message = `${field} 必须为正整数`,
  details: ErrorDetails = { field },
): number {
  const number = parsePositiveInteger(value)
  if (number === undefined) throw invalid(message, details)
  return number
}

export function normalizeOptionalPositiveInteger(
  value: unknown,
  field: string,
  message?: string,
): number | undefined {
  return isAbsent(value) ? undefined : normalizePositiveInteger(value, field, message)
}

export function normalizePositiveIntegerArray(
  value: unknown,
  field: string,
  message = `${field} 必须为正整数数组`,
): number[] {
  return normalizeItems(value, field, message, parsePositiveInteger)
}

export function normalizeStringField(
  value: unknown,
  field: string,
  message = `${field} 必须为字符串`,
): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw invalid(message, { field })
  return text
}

export function normalizeOptionalStringField(
  value: unknown,
  field: string,
  message = `${field} 必须为字符串`,
): string | undefined {
  if (value == null) return undefined
  if (typeof value !== 'string') throw invalid(message, { field })
  return value.trim() || undefined
}

export function normalizeStringArray(
  value: unknown,
  field: string,
  message = `${field} 必须为字符串数组`,
): string[] {
  return normalizeItems(value, field, message, (item) => (typeof item === 'string' ? item.trim() : undefined))
}

export function normalizeBooleanField(value: unknown, field: string, defaultValue = false): boolean {
  if (isAbsent(value)) return defaultValue
  const flag = typeof value === 'string' ? value.trim().toLowerCase() : value
  if (flag === true || flag === 'true') return true
  if (flag === false || flag === 'false') return false
  throw invalid(`${field} 必须为布尔值`, { field })
}

/** Gives the text that the amount parser will read; whether it is an amount is for that parser to say. */
export function normalizeAmountText(value: unknown, field: string): string {
  if (value == null) return '0'
  if (typeof value === 'string') return value.trim() || '0'
  if (typeof value === 'number' && Number.isFinite(value)) return String(value)
  throw invalid(`${field} 金额格式不正确`, { field, received: value })
}

/** Text of blanks only is not absent: somebody typed it. */
function isAbsent(value: unknown): boolean {
  return value == null || value === ''
}

function normalizeItems<Item>(
  value: unknown,
  field: string,
  message: string,
  parseItem: (item: unknown) => Item | undefined,
): Item[] {
  if (!Array.isArray(value)) throw invalid(message, { field })
  return value.map((received, index) => {
    const item = parseItem(received)
    if (item === undefined) throw invalid(message, { field, index, received })
    return item
  })
}
