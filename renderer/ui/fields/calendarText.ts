import { daysInMonth, toPeriod } from '../../../shared/periods.ts'

/** "2026-03" reads "2026年03月". */
export function formatMonth(month: string): string {
  return month && `${month.slice(0, 4)}年${month.slice(5)}月`
}

/** "2026-03-18" reads "2026/03/18". */
export function formatDate(date: string): string {
  return date.replaceAll('-', '/')
}

/**
 * Reads a typed month: 202603, 2026-3, 2026/03 or 2026年3月. An empty text clears the field; null is half typed.
 * A year below 1000 is half typed too: an early period would move a ledger's start back for good.
 */
export function parseMonth(text: string): string | null {
  const typed = text.trim()
  if (!typed) return ''
  const match = /^(\d{4})(?:\s*[-/.年]\s*)?(\d{1,2})\s*月?$/.exec(typed)
  if (!match) return null
  const [year, month] = [Number(match[1]), Number(match[2])]
  return year >= 1000 && month >= 1 && month <= 12 ? toPeriod(year, month) : null
}

/**
 * Reads a typed date: 20260318, 2026-3-18, 2026/03/18 or 2026年3月18日. What is left out is taken from the date that
 * stood there: 18 is a day of its month, 0318 and 3-18 are days of its year.
 */
export function parseDate(text: string, before = ''): string | null {
  const typed = completeDate(text.trim(), before)
  if (!typed) return ''
  const match =
    /^(\d{4})(\d{2})(\d{2})$/.exec(typed) ??
    /^(\d{4})\s*[-/.年]\s*(\d{1,2})\s*[-/.月]\s*(\d{1,2})\s*日?$/.exec(typed)
  if (!match) return null
  const [year, month, day] = [Number(match[1]), Number(match[2]), Number(match[3])]
  const isDay = month >= 1 && month <= 12 && day >= 1 && day <= daysInMonth(year, month)
  return year >= 1000 && isDay ? `${toPeriod(year, month)}-${twoDigits(day)}` : null
}

function completeDate(typed: string, before: string): string {
  if (/^\d{1,2}\s*日?$/.test(typed)) return before.slice(0, 8) + typed
  if (/^\d{4}$/.test(typed)) return before.slice(0, 4) + typed
  if (/^\d{1,2}\s*[-/.月]/.test(typed)) return before.slice(0, 5) + typed
  return typed
}

/** Today where the user sits, never in UTC: that would be yesterday in China until eight in the morning. */
export function localDate(now = new Date()): string {
  return `${toPeriod(now.getFullYear(), now.getMonth() + 1)}-${twoDigits(now.getDate())}`
}

/** Moves a month or a date by whole months; a day that the new month lacks becomes its last one. */
export function addMonths(value: string, months: number): string {
  const [year, month, day] = value.split('-').map(Number) as [number, number, number | undefined]
  const count = Math.min(9999 * 12 + 11, Math.max(1000 * 12, year * 12 + month - 1 + months))
  const [newYear, newMonth] = [Math.floor(count / 12), (count % 12) + 1]
  const moved = toPeriod(newYear, newMonth)
  return day === undefined ? moved : `${moved}-${twoDigits(Math.min(day, daysInMonth(newYear, newMonth)))}`
}

export function addDays(date: string, days: number): string {
  const moved = new Date(`${date}T00:00:00Z`)
  moved.setUTCDate(moved.getUTCDate() + days)
  return moved.toISOString().slice(0, 10)
}

/** The weeks, Monday first, that show a month ("2026-03"). */
export function monthWeeks(month: string): string[][] {
  const first = `${month}-01`
  const weekday = (new Date(`${first}T00:00:00Z`).getUTCDay() + 6) % 7
  const start = addDays(first, -weekday)
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => addDays(start, week * 7 + day)),
  )
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
