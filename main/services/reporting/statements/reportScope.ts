/*
 * Turns the months of a request into dates, a label and a mode. buildScope trims the input; a
 * balance sheet then goes through chooseMonth and describeMonth, any other report straight to
 * describeRange. describeMonth builds on describeRange as well, so the format is checked in one
 * place.
 */
import type { ReportScope, ReportType } from '../../../../shared/contracts/statement.ts'
import { formatPeriodLabel, getPeriodDateRange, PERIOD_FORMAT_MESSAGE } from '../../../../shared/periods.ts'

/** The months of a request. A balance sheet takes the month, else the start or the end; the others ignore the month. */
export function buildScope(
  reportType: ReportType,
  month: string | undefined,
  startPeriod: string | undefined,
  endPeriod: string | undefined,
  includeUnpostedVouchers: boolean,
): ReportScope {
  const [start, end] = [startPeriod?.trim() ?? '', endPeriod?.trim() ?? '']
  const months =
    reportType === 'balance_sheet'
      ? describeMonth(chooseMonth(month?.trim() ?? '', start, end))
      : describeRange(start, end)
  return { ...months, includeUnpostedVouchers }
}

type ScopeMonths = Omit<ReportScope, 'includeUnpostedVouchers'>

function chooseMonth(month: string, start: string, end: string): string {
  // A range of two different months is refused only if no month was given, since the month would
  // win anyway.
  if (!month && start && end && start !== end) {
    throw new Error('资产负债表只能按单月生成，起始月份和结束月份必须一致')
  }
  const chosen = month || start || end
  if (!chosen) {
    throw new Error('资产负债表需要指定会计期间 month，或传入 startPeriod/endPeriod 中的一个 YYYY-MM 期间')
  }
  return chosen
}

function describeMonth(month: string): ScopeMonths {
  const range = describeRange(month, month)
  // The spread comes first, so that the fields after it replace those of the range.
  return { ...range, mode: 'month', periodLabel: formatPeriodLabel(month), asOfDate: range.endDate }
}

function describeRange(startPeriod: string, endPeriod: string): ScopeMonths {
  const [startDate, endDate] = [getPeriodDateRange(startPeriod)?.min, getPeriodDateRange(endPeriod)?.max]
  // An empty period ends here too, as does one like 2024-13.
  if (!startDate || !endDate) throw new Error(PERIOD_FORMAT_MESSAGE)
  // Comparing text gives the order of time only for the form YYYY-MM, so this has to follow the
  // check above.
  if (startPeriod > endPeriod) throw new Error('起始月份不能晚于结束月份')
  const periodLabel = `${formatPeriodLabel(startPeriod)}-${formatPeriodLabel(endPeriod)}`
  return { mode: 'range', startPeriod, endPeriod, periodLabel, startDate, endDate, asOfDate: null }
}
