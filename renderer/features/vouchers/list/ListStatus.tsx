import { useEffect, useRef } from 'react'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { MessageLine, Notice } from '../../../ui/index.ts'
import { buildClosedPeriodEditMessage } from '../entry/voucherDate.ts'
import type { ListState } from './listState.ts'

export interface ListStatusProps {
  state: ListState
  shownCount: number
  isClosedPeriod: boolean
}

/** How many vouchers are on show and ticked, how the last action ended, and what the last 刷新 found. */
export function ListStatus({ state, shownCount, isClosedPeriod }: ListStatusProps) {
  const { selected, message, lastRefreshTime, refreshSummary } = state
  const period = useLedgerStore(({ currentPeriod }) => currentPeriod)
  const line = useRef<HTMLDivElement>(null)
  // In a low window the user may have pressed the button in the narrow bar, with this line out of sight.
  useEffect(() => {
    if (message) line.current?.scrollIntoView({ block: 'nearest' })
  }, [message])
  return (
    <div className="shrink-0">
      <div ref={line} className="flex scroll-mt-14 gap-6">
        <p>
          当前筛选共 {shownCount} 张，已勾选 {selected.length} 张
        </p>
        <MessageLine message={message} className="min-w-0 flex-1" />
      </div>
      {isClosedPeriod && (
        <Notice tone="bad" className="mt-2">
          {buildClosedPeriodEditMessage(period)}
        </Notice>
      )}
      {/* Keeps its room: the list doesn't move at the first 刷新. */}
      <p className="min-h-lh text-note text-muted">
        {lastRefreshTime && `最近刷新：${lastRefreshTime}；`}
        {refreshSummary}
      </p>
    </div>
  )
}
