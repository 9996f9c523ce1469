import type { BookQuery, SubjectCodeRange } from '../../../shared/contracts/requests/book.ts'
import { parsePositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { type Fields, isRecord } from '../../../shared/isRecord.ts'

// Nothing is refused or mended here: what cannot be read names no date, ledger or subject, and the book says so.

/** An id that can't be read becomes this one, which no record has. */
const UNKNOWN_ID = 0

export function readFields(payload: unknown): Fields {
  if (!isRecord(payload)) throw new Error('缺少账簿参数')
  return payload
}

export function readBookQuery(fields: Fields): BookQuery {
  return {
    ledgerId: readId(fields.ledgerId),
    startDate: readText(fields.startDate),
    endDate: readText(fields.endDate),
    includeUnpostedVouchers: fields.includeUnpostedVouchers === true,
  }
}

export function readCodeRange(fields: Fields): SubjectCodeRange {
  return {
    subjectCodeStart: readFilterText(fields.subjectCodeStart),
    subjectCodeEnd: readFilterText(fields.subjectCodeEnd),
  }
}

export function readId(value: unknown): number {
  return parsePositiveInteger(value) ?? UNKNOWN_ID
}

export function readText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** A code given as a number still narrows the book: dropped, it would answer rows that nobody asked for. */
export function readFilterText(value: unknown): string {
  return String(value ?? '')
}
