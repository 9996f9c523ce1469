/*
 * Checks which statements and which type the buttons act on, and what remains of a selection when
 * the filter hides rows.
 */
import { expect, test } from 'vitest'
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import {
  filterSnapshotSelection,
  findActionReportType,
  listTargetIds,
  NO_SELECTION,
} from './snapshotSelection.ts'

const ROWS = [
  { id: 1, report_type: 'cashflow_statement' },
  { id: 2, report_type: 'cashflow_statement' },
  { id: 3, report_type: 'balance_sheet' },
] as const

/**
 * Only its `report_type` is read, so a listed row can stand for a loaded statement.
 */
const detail = ROWS[0] as ReportSnapshotDetail

// Two types among the targets give null, and a loaded statement decides the type even when another
// one is ticked.
test.each([
  [{}, [], null],
  [{ selectedSnapshotId: 3 }, [3], 'balance_sheet'],
  [{ selectedSnapshotId: 3, selectedSnapshotIds: [2, 1] }, [2, 1], 'cashflow_statement'],
  [{ selectedSnapshotIds: [1, 3] }, [1, 3], null],
  [{ selectedSnapshotIds: [3], detail }, [3], 'cashflow_statement'],
])('with %j the buttons act on %j of type %s', (chosen, ids, type) => {
  const selection = { ...NO_SELECTION, ...chosen }
  expect([listTargetIds(selection), findActionReportType(selection, ROWS)]).toEqual([ids, type])
})

test('rows that are out of sight lose their ticks, the focus and their statement', () => {
  const selection = { selectedSnapshotId: 1, selectedSnapshotIds: [3, 1, 2], detail, isDetailOpen: true }
  // The very same object must come back: `useSnapshotList` stores any other one while rendering,
  // which would start another render each time.
  expect(filterSnapshotSelection(selection, ROWS)).toBe(selection)
  expect(filterSnapshotSelection(selection, ROWS.slice(0, 2))).toEqual({
    ...selection,
    selectedSnapshotIds: [1, 2],
  })
  expect(filterSnapshotSelection(selection, ROWS.slice(1))).toEqual({
    ...NO_SELECTION,
    selectedSnapshotIds: [3, 2],
  })
})
