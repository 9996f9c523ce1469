import type { ReportSnapshotSummary } from '../../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../../shared/contracts/statement.ts'
import { getPeriodDateRange } from '../../../../shared/periods.ts'
import { clampDay, type DateParts, listNumbers, toDateString } from './dateParts.ts'

type Listed = Pick<ReportSnapshotSummary, 'report_type' | 'as_of_date' | 'start_period' | 'end_period'>

export interface SnapshotFilters {
  /** While no type is chosen, statements of all types are shown. */
  reportTypes: ReportType[]
  startDateParts: DateParts
  endDateParts: DateParts
}

/** The list opens with the statements from New Year to the end of this month. */
export function createFilters(today: Date): SnapshotFilters {
  const year = today.getFullYear()
  return {
    reportTypes: [],
    startDateParts: { year, month: 1, day: 1 },
    endDateParts: clampDay({ year, month: today.getMonth() + 1, day: 31 }),
  }
}

/** A statement is shown when all the time that it covers lies within the dates. */
export function filterReportSnapshots<Row extends Listed>(
  rows: readonly Row[],
  { reportTypes, startDateParts, endDateParts }: SnapshotFilters,
): Row[] {
  const [first, last] = [toDateString(startDateParts), toDateString(endDateParts)]
  return rows.filter((row) => {
    const { startDate, endDate } = getSnapshotDateRange(row)
    const isOfType = reportTypes.length === 0 || reportTypes.includes(row.report_type)
    return isOfType && startDate >= first && endDate <= last
  })
}

/** The types that there are, and every year from the first statement to the last, this year among them. */
export function buildReportFilterOptions(
  rows: readonly Listed[],
  today: Date,
): { reportTypes: ReportType[]; years: number[] } {
  const years = rows
    .flatMap((row) => Object.values(getSnapshotDateRange(row)))
    .filter((date) => /^\d{4}-/.test(date))
    .map((date) => Number(date.slice(0, 4)))
    .concat(today.getFullYear())
  return {
    reportTypes: [...new Set(rows.map((row) => row.report_type))].sort(),
    years: listNumbers(Math.min(...years), Math.max(...years)),
  }
}

/** A balance sheet covers its one day. */
function getSnapshotDateRange(row: Listed): { startDate: string; endDate: string } {
  return {
    startDate: row.as_of_date || `${row.start_period}-01`,
    endDate: row.as_of_date || (getPeriodDateRange(row.end_period)?.max ?? ''),
  }
}
