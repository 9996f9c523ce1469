import { expect, test } from 'vitest'
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import { findActionReportType, keepVisible, listTargetIds, NO_SELECTION } from './snapshotSelection.ts'

const ROWS = [
  { id: 1, report_type: 'cashflow_statement' },
  { id: 2, report_type: 'cashflow_statement' },
  { id: 3, report_type: 'balance_sheet' },
] as const

const detail = ROWS[0] as ReportSnapshotDetail

test.each([
  [{}, [], null],
  [{ focusedId: 3 }, [3], 'balance_sheet'],
  [{ focusedId: 3, tickedIds: [2, 1] }, [2, 1], 'cashflow_statement'],
  [{ tickedIds: [1, 3] }, [1, 3], null],
  [{ tickedIds: [3], detail }, [3], 'cashflow_statement'],
])('with %j the buttons act on %j of type %s', (chosen, ids, type) => {
  const selection = { ...NO_SELECTION, ...chosen }
  expect([listTargetIds(selection), findActionReportType(selection, ROWS)]).toEqual([ids, type])
})

test('rows that are out of sight lose their ticks, the focus and their statement', () => {
  const selection = { focusedId: 1, tickedIds: [3, 1, 2], detail, isDetailOpen: true }
  expect(keepVisible(selection, ROWS)).toBe(selection)
  expect(keepVisible(selection, ROWS.slice(0, 2))).toEqual({ ...selection, tickedIds: [1, 2] })
  expect(keepVisible(selection, ROWS.slice(1))).toEqual({ ...NO_SELECTION, tickedIds: [3, 2] })
})
