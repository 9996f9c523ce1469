/*
 * Checks the date and type filter, the choices offered for it and the clamping of days. Today is
 * fixed, so the default dates run from 1 January to 31 May 2025.
 */
import { expect, test } from 'vitest'
import type { ReportType } from '../../../../shared/contracts/statement.ts'
import { clampDay } from './dateParts.ts'
import {
  buildReportFilterOptions,
  createFilters,
  filterReportSnapshots,
  type SnapshotFilters,
} from './snapshotFilters.ts'

/**
 * Months count from 0 here, so 4 is May.
 */
const TODAY = new Date(2025, 4, 15)

function row(id: number, report_type: ReportType, start_period: string, end_period: string, day?: string) {
  return { id, report_type, start_period, end_period, as_of_date: day ?? null }
}

/**
 * Row 4 ends in 2027, past the default dates. Row 5 has no periods: its start becomes "-01", which
 * sorts before every year and is skipped when years are gathered.
 */
const ROWS = [
  row(1, 'income_statement', '2024-12', '2025-02'),
  row(2, 'balance_sheet', '2025-05', '2025-05', '2025-05-31'),
  row(3, 'cashflow_statement', '2025-01', '2025-05'),
  row(4, 'income_statement', '2025-01', '2027-01'),
  row(5, 'income_statement', '', ''),
]

// An end on 30 May leaves nothing, as rows 2 and 3 both last until 31 May.
test.each<[Partial<SnapshotFilters>, number[]]>([
  [{}, [2, 3]],
  [{ startDateParts: { year: 2024, month: 12, day: 1 } }, [1, 2, 3]],
  [{ startDateParts: { year: 2025, month: 5, day: 31 } }, [2]],
  [{ endDateParts: { year: 2025, month: 5, day: 30 } }, []],
  [{ reportTypes: ['cashflow_statement', 'income_statement'] }, [3]],
])('a statement must lie wholly within %j', (changed, ids) => {
  expect(filterReportSnapshots(ROWS, { ...createFilters(TODAY), ...changed }).map(({ id }) => id)).toEqual(
    ids,
  )
})

test('the choices are the types that there are and the years that they span', () => {
  // No row names 2026; it is there because the years run without gaps.
  expect(buildReportFilterOptions(ROWS, TODAY)).toEqual({
    reportTypes: ['balance_sheet', 'cashflow_statement', 'income_statement'],
    years: [2024, 2025, 2026, 2027],
  })
  expect(buildReportFilterOptions([], TODAY).years).toEqual([2025])
})

test('a day stays within its month', () => {
  expect([2023, 2024].map((year) => clampDay({ year, month: 2, day: 31 }).day)).toEqual([28, 29])
})
