/** Accounting periods are months, written "YYYY-MM". They sort and compare as text. */

export const PERIOD_FORMAT_MESSAGE = '会计期间格式应为 YYYY-MM'

const PERIOD = /^(\d{4})-(0[1-9]|1[0-2])$/

export function isPeriod(value: unknown): value is string {
  return typeof value === 'string' && PERIOD.test(value)
}

/** The numbers of a period. Refuses every other text. */
export function parsePeriod(period: string): { year: number; month: number } {
  const match = PERIOD.exec(period)
  if (!match) throw new Error(PERIOD_FORMAT_MESSAGE)
  return { year: Number(match[1]), month: Number(match[2]) }
}

export function toPeriod(year: number, month: number): string {
  return `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}`
}

/**
 * The first month of a ledger's books in a year, where its opening balances stand: the start of the ledger, and
 * January from then on. Null for years before the start.
 */
export function getStartPeriodForYear(startPeriod: string, year: number): string | null {
  const startYear = Number(startPeriod.slice(0, 4))
  if (year === startYear) return startPeriod
  return year > startYear ? toPeriod(year, 1) : null
}

/** The first and the last day of a period, "YYYY-MM-DD"; null for any other text. */
export function getPeriodDateRange(period: string): { min: string; max: string } | null {
  if (!isPeriod(period)) return null
  const { year, month } = parsePeriod(period)
  return { min: `${period}-01`, max: `${period}-${daysInMonth(year, month)}` }
}

/** A day that exists, written "YYYY-MM-DD". */
export function isCalendarDate(text: string): boolean {
  const month = getPeriodDateRange(text.slice(0, 7))
  return month !== null && /^\d{4}-\d{2}-\d{2}$/.test(text) && text >= month.min && text <= month.max
}

export function daysInMonth(year: number, month: number): number {
  // JavaScript takes the years 0 to 99 for those from 1900 on; the calendar repeats every 400 years.
  return new Date(Date.UTC(2000 + (year % 400), month, 0)).getUTCDate()
}

/** How a statement names its month: 2024.03. */
export function formatPeriodLabel(period: string): string {
  return period.replace('-', '.')
}
