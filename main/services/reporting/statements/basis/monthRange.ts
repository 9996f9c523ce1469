import { PERIOD_FORMAT_MESSAGE, parsePeriod, toPeriod } from '../../../../../shared/periods.ts'

/** Whole months, both ends included. */
export interface MonthRange {
  startPeriod: string
  endPeriod: string
}

export function isInRange(month: string, { startPeriod, endPeriod }: MonthRange): boolean {
  return startPeriod <= month && month <= endPeriod
}

/** The same months one year earlier, with which a statement compares its own. */
export function getPriorYearRange({ startPeriod, endPeriod }: MonthRange): MonthRange {
  return { startPeriod: getYearBefore(startPeriod), endPeriod: getYearBefore(endPeriod) }
}

/** January to the given month. */
export function getYearToDate(endPeriod: string): MonthRange {
  return { startPeriod: toPeriod(parsePeriod(endPeriod).year, 1), endPeriod }
}

/** The shortest range that holds both. */
export function spanRanges(one: MonthRange, other: MonthRange): MonthRange {
  const periods = [one.startPeriod, one.endPeriod, other.startPeriod, other.endPeriod].sort()
  return { startPeriod: periods[0]!, endPeriod: periods[3]! }
}

/** The year 0000 has none before it with which a statement could compare. */
export function assertHasYearBefore(period: string): void {
  if (parsePeriod(period).year === 0) throw new Error(PERIOD_FORMAT_MESSAGE)
}

function getYearBefore(period: string): string {
  assertHasYearBefore(period)
  const { year, month } = parsePeriod(period)
  return toPeriod(year - 1, month)
}
