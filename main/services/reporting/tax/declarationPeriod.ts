/*
 * Turns the loose fields of a request into a checked period with its first and last month and day.
 * The year is checked first, then the one field that the declaration type needs, and the months
 * found go through a single helper that works out the dates. A value that fails its check ends in
 * an error with one of the fixed messages.
 */
import type { TaxDeclarationType } from '../../../../shared/contracts/requests/report.ts'
import { daysInMonth, toPeriod } from '../../../../shared/periods.ts'
import { invalid } from '../../../runtime/commandError.ts'

export interface NpoTaxTemplatePeriod {
  declarationType: TaxDeclarationType
  year: number
  /** Only a monthly declaration names a month. */
  month?: number
  /** Only a quarterly declaration names a quarter. */
  quarter?: number
  startPeriod: string
  endPeriod: string
  startDate: string
  endDate: string
}

const BAD_MONTH = '月报需要指定 1-12 的月份'
const BAD_QUARTER = '季报需要指定 1-4 的季度'
const BAD_YEAR = '申报年度不合法'
const BAD_TYPE = '申报类型不合法'

export const TAX_TEMPLATE_PERIOD_VALIDATION_MESSAGES = [BAD_MONTH, BAD_QUARTER, BAD_YEAR, BAD_TYPE]

/** The months and days that a declaration covers. Only the month or the quarter that its type needs is read. */
export function resolveNpoTaxTemplatePeriod(
  input: Partial<Record<'declarationType' | 'year' | 'month' | 'quarter', unknown>>,
): NpoTaxTemplatePeriod {
  const { declarationType } = input
  const year = readWithin(input.year, 1900, 9999, BAD_YEAR)
  if (declarationType === 'monthly') {
    const month = readWithin(input.month, 1, 12, BAD_MONTH)
    return { declarationType, year, month, ...spanMonths(year, month, month) }
  }
  if (declarationType === 'quarterly') {
    const quarter = readWithin(input.quarter, 1, 4, BAD_QUARTER)
    // Quarter 4 runs from month 3 * 4 - 2 = 10 to month 3 * 4 = 12.
    return { declarationType, year, quarter, ...spanMonths(year, 3 * quarter - 2, 3 * quarter) }
  }
  if (declarationType === 'annual') return { declarationType, year, ...spanMonths(year, 1, 12) }
  throw invalid(BAD_TYPE)
}

/**
 * Nothing is converted: the text '2024' fails the typeof check, and NaN and 2024.5 fail the
 * integer check. Both bounds are allowed.
 */
function readWithin(value: unknown, least: number, most: number, message: string): number {
  if (typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most) return value
  throw invalid(message)
}

/**
 * The last day needs no padding, as no month has fewer than 28 days.
 */
function spanMonths(year: number, firstMonth: number, lastMonth: number) {
  const startPeriod = toPeriod(year, firstMonth)
  const endPeriod = toPeriod(year, lastMonth)
  return {
    startPeriod,
    endPeriod,
    startDate: `${startPeriod}-01`,
    endDate: `${endPeriod}-${daysInMonth(year, lastMonth)}`,
  }
}
