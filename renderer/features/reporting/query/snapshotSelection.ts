import type {
  ReportSnapshotDetail,
  ReportSnapshotSummary,
} from '../../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../../shared/contracts/statement.ts'

type Listed = Pick<ReportSnapshotSummary, 'id' | 'report_type'>

export interface SnapshotSelection {
  /** The row that was clicked last. */
  selectedSnapshotId: number | null
  /** The ticked statements stand in the order in which they were ticked. */
  selectedSnapshotIds: number[]
  /** The statement that was opened last stays when its dialog closes. */
  detail: ReportSnapshotDetail | null
  isDetailOpen: boolean
}

const NO_DETAIL = { detail: null, isDetailOpen: false }

export const NO_SELECTION: SnapshotSelection = {
  selectedSnapshotId: null,
  selectedSnapshotIds: [],
  ...NO_DETAIL,
}

/** What the buttons act on: the ticked rows, else the focused one. */
export function listTargetIds({ selectedSnapshotId, selectedSnapshotIds }: SnapshotSelection): number[] {
  if (selectedSnapshotIds.length > 0) return selectedSnapshotIds
  return selectedSnapshotId === null ? [] : [selectedSnapshotId]
}

/** The type of the loaded statement, else the one that all targets have. */
export function findActionReportType(
  selection: SnapshotSelection,
  rows: readonly Listed[],
): ReportType | null {
  if (selection.detail) return selection.detail.report_type
  const targetIds = new Set(listTargetIds(selection))
  const [type = null, other] = new Set(
    rows.filter(({ id }) => targetIds.has(id)).map((row) => row.report_type),
  )
  return other ? null : type
}

/** Nothing is done to a row that can't be seen. Answers the same selection when all of it can. */
export function filterSnapshotSelection(
  selection: SnapshotSelection,
  filteredRows: readonly Listed[],
): SnapshotSelection {
  const visibleIds = new Set(filteredRows.map(({ id }) => id))
  const selectedSnapshotIds = selection.selectedSnapshotIds.filter((id) => visibleIds.has(id))
  if (selection.selectedSnapshotId !== null && !visibleIds.has(selection.selectedSnapshotId))
    return { ...NO_SELECTION, selectedSnapshotIds }
  return selectedSnapshotIds.length === selection.selectedSnapshotIds.length
    ? selection
    : { ...selection, selectedSnapshotIds }
}

export function dropDetail(selection: SnapshotSelection): SnapshotSelection {
  return { ...selection, ...NO_DETAIL }
}

export function toggleValue<Value>(values: readonly Value[], value: Value): Value[] {
  return values.includes(value) ? values.filter((other) => other !== value) : [...values, value]
}
