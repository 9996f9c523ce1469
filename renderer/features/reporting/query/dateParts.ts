import { daysInMonth, toPeriod } from '../../../../shared/periods.ts'

/** An end of the date filter, chosen in three lists. */
export interface DateParts {
  year: number
  month: number
  day: number
}

/** 31 March moved to February is the last of February. */
export function clampDay(parts: DateParts): DateParts {
  return { ...parts, day: Math.min(parts.day, daysInMonth(parts.year, parts.month)) }
}

export function toDateString({ year, month, day }: DateParts): string {
  return `${toPeriod(year, month)}-${String(day).padStart(2, '0')}`
}

export function listNumbers(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}
