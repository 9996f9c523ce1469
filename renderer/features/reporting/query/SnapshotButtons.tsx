/*
 * Shows the buttons that reload the list, open a statement, delete, preview and export. Opening
 * acts on the focused row alone, while deletion, preview and export take `targetIds`: the ticked
 * rows, or the focused one when none is ticked. The work itself is done by `actions`, whose flags
 * make the buttons busy.
 */
import { useRef, useState } from 'react'
import { Button, useFocusReturn } from '../../../ui/index.ts'
import { OutputButtons } from '../OutputButtons.tsx'
import type { SnapshotActions } from './useSnapshotActions.ts'
import type { SnapshotList } from './useSnapshotList.ts'

export function SnapshotButtons({ list, actions }: { list: SnapshotList; actions: SnapshotActions }) {
  const { targetIds } = list
  const { selectedSnapshotId } = list.selection
  const isBatch = targetIds.length > 1
  const refresh = useRef<HTMLButtonElement>(null)
  // The page shows these buttons twice, and the focus stays among those that were used.
  const [isUsedToDelete, setUsedToDelete] = useState(false)
  // Once no target is left the delete button is disabled, so the refresh button is named for the
  // focus; while targets remain the callback answers null.
  useFocusReturn(isUsedToDelete, () => (targetIds.length === 0 ? refresh.current : null))

  async function remove() {
    // Set in this copy of the buttons alone, before the deletion starts, because the other copy
    // has a state of its own.
    setUsedToDelete(true)
    await actions.remove()
    setUsedToDelete(false)
  }

  return (
    <>
      <Button ref={refresh} busy={actions.isLoadingList} busyText="刷新中..." onClick={actions.refresh}>
        刷新清单
      </Button>
      <Button
        kind="primary"
        disabled={selectedSnapshotId === null}
        busy={actions.isLoadingDetail}
        busyText="查询中..."
        onClick={() => actions.openDetail(selectedSnapshotId)}
      >
        查询详情
      </Button>
      <Button
        kind="dangerPlain"
        disabled={targetIds.length === 0}
        busy={actions.isDeleting}
        busyText={isBatch ? '批量删除中...' : '删除中...'}
        onClick={remove}
      >
        {isBatch ? '批量删除' : '删除报表'}
      </Button>
      <OutputButtons
        count={targetIds.length}
        exportingFormat={actions.exportingFormat}
        onPreview={() => actions.preview(targetIds)}
        onExport={(format) => actions.exportAs(targetIds, format)}
      />
    </>
  )
}
