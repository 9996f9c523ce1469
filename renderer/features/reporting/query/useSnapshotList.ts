import { useMemo, useState } from 'react'
import type { ReportSnapshotSummary } from '../../../../shared/contracts/requests/report.ts'
import { toRenderOptions } from '../reportOutputs.ts'
import { createFilters, filterReportSnapshots, type SnapshotFilters } from './snapshotFilters.ts'
import {
  filterSnapshotSelection,
  findActionReportType,
  listTargetIds,
  NO_SELECTION,
} from './snapshotSelection.ts'

export type SnapshotList = ReturnType<typeof useSnapshotList>

/** The stored statements of a ledger, with what the user has filtered and chosen of them. */
export function useSnapshotList(today: Date) {
  const [rows, setRows] = useState<ReportSnapshotSummary[]>([])
  const [chosenFilters, setChosenFilters] = useState<Partial<SnapshotFilters>>({})
  const [chosen, setSelection] = useState(NO_SELECTION)
  const [showCashflowPreviousAmount, setShowCashflowPreviousAmount] = useState(false)

  // Dates that nobody has chosen follow the calendar.
  const filters = useMemo(() => ({ ...createFilters(today), ...chosenFilters }), [today, chosenFilters])
  const filteredRows = useMemo(() => filterReportSnapshots(rows, filters), [rows, filters])
  const selection = filterSnapshotSelection(chosen, filteredRows)
  // The narrowed selection is stored, so that a row that comes back into sight is not chosen again.
  if (selection !== chosen) setSelection(selection)

  return {
    rows,
    setRows,
    filters,
    changeFilters: (changes: Partial<SnapshotFilters>) =>
      setChosenFilters((last) => ({ ...last, ...changes })),
    filteredRows,
    selection,
    setSelection,
    showCashflowPreviousAmount,
    setShowCashflowPreviousAmount,
    targetIds: listTargetIds(selection),
    renderOptions: toRenderOptions(findActionReportType(selection, rows), showCashflowPreviousAmount),
  }
}
