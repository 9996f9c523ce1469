/*
 * Shows the filtered statements in a table, with a column of ticks before the text columns. Ticks
 * and focus are separate parts of one selection: a click focuses a row, a tick gathers rows for a
 * batch, and opening a row focuses it and loads its detail.
 */
import type { ReportSnapshotSummary } from '../../../../shared/contracts/requests/report.ts'
import { Checkbox, type Column, DataTable, formatTime } from '../../../ui/index.ts'
import { getReportTypeLabel } from '../reportTypes.ts'
import { toggleValue } from './snapshotSelection.ts'
import type { SnapshotActions } from './useSnapshotActions.ts'
import type { SnapshotList } from './useSnapshotList.ts'

/**
 * These widths add up to 100%; the tick column has its fixed 52 besides.
 */
const TEXT_COLUMNS: Column<ReportSnapshotSummary>[] = [
  {
    key: 'name',
    title: '报表名称',
    width: '36.4%',
    render: (row) => row.report_name,
    fullText: (row) => row.report_name,
  },
  { key: 'type', title: '报表类型', width: '20%', render: (row) => getReportTypeLabel(row.report_type) },
  { key: 'period', title: '会计期间', width: '18.2%', render: (row) => row.period },
  { key: 'time', title: '生成时间', width: '25.4%', render: (row) => formatTime(row.generated_at) },
]

export function SnapshotTable({ list, actions }: { list: SnapshotList; actions: SnapshotActions }) {
  const { filteredRows, setSelection } = list
  const { selectedSnapshotIds, selectedSnapshotId } = list.selection
  // Comparing the lengths is enough, because `list.selection` has been narrowed to visible rows
  // and `toggleValue` adds no id twice. Two ticks among three rows give the mixed state, and an
  // empty list doesn't count as all ticked.
  const areAllTicked = filteredRows.length > 0 && selectedSnapshotIds.length === filteredRows.length
  // Replaces all ticks at once but keeps the focus and the loaded statement.
  const tick = (ids: number[]) => setSelection((last) => ({ ...last, selectedSnapshotIds: ids }))
  const focus = ({ id }: ReportSnapshotSummary) =>
    setSelection((last) => ({ ...last, selectedSnapshotId: id }))

  const tickColumn: Column<ReportSnapshotSummary> = {
    key: 'tick',
    width: 52,
    align: 'center',
    title: (
      <Checkbox
        aria-label="全选当前筛选结果"
        className="align-middle"
        checked={areAllTicked}
        mixed={selectedSnapshotIds.length > 0 && !areAllTicked}
        disabled={filteredRows.length === 0}
        onCheckedChange={() => tick(areAllTicked ? [] : filteredRows.map(({ id }) => id))}
      />
    ),
    render: ({ id, report_name }) => (
      <Checkbox
        aria-label={`勾选报表 ${report_name}`}
        className="align-middle"
        checked={selectedSnapshotIds.includes(id)}
        onCheckedChange={() => tick(toggleValue(selectedSnapshotIds, id))}
      />
    ),
  }

  return (
    <DataTable
      aria-label="已生成报表清单"
      className="max-h-[454px] min-h-60!"
      columns={[tickColumn, ...TEXT_COLUMNS]}
      rows={filteredRows}
      rowKey={({ id }) => id}
      pickedKey={selectedSnapshotId}
      onPick={focus}
      onOpen={(row) => {
        focus(row)
        // The id is handed over directly, since `list` still holds the selection from before
        // `focus`.
        actions.openDetail(row.id)
      }}
      loading={actions.isLoadingList}
      empty="暂无匹配的报表记录"
    />
  )
}
