import { type MouseEvent, useRef } from 'react'
import { Button } from '../../../ui/index.ts'
import { OutputButtons } from '../OutputButtons.tsx'
import type { SnapshotActions } from './useSnapshotActions.ts'
import type { SnapshotList } from './useSnapshotList.ts'

export function SnapshotButtons({ list, actions }: { list: SnapshotList; actions: SnapshotActions }) {
  const { targetIds } = list
  const { focusedId } = list.selection
  const isBatch = targetIds.length > 1
  const refresh = useRef<HTMLButtonElement>(null)

  async function remove({ currentTarget }: MouseEvent<HTMLButtonElement>) {
    await actions.remove()
    // With nothing left to delete this button is disabled, and would take the keyboard with it.
    requestAnimationFrame(() => {
      const hadFocus = document.activeElement === currentTarget || document.activeElement === document.body
      if (currentTarget.disabled && hadFocus) refresh.current?.focus()
    })
  }

  return (
    <>
      <Button ref={refresh} busy={actions.isLoadingList} busyText="刷新中..." onClick={actions.refresh}>
        刷新清单
      </Button>
      <Button
        kind="primary"
        disabled={focusedId === null}
        busy={actions.isLoadingDetail}
        busyText="查询中..."
        onClick={() => actions.openDetail(focusedId)}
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
