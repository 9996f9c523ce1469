/*
 * Draws the list page's title and buttons twice, as a full head and as a narrow bar, and fades
 * between them while the page scrolls. The scroll handler writes the fade to a style property that
 * both copies read, and React state holds only whether the bar can be used.
 */
import { type ReactNode, type UIEvent, useState } from 'react'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { PageHead, Toolbar } from '../../../ui/index.ts'

const LONGEST_FADE_PX = 120

/**
 * In a low window the page scrolls, and its head gives way to a narrow bar with the same buttons. How far, from 0 to 1,
 * stands in a style property of the page: so scrolling draws nothing anew.
 */
export function useHeadFade() {
  const [isBarUsable, setBarUsable] = useState(false)
  function onScroll({ currentTarget: page }: UIEvent<HTMLElement>) {
    // A page with little to scroll still fades fully by its end: with 60 px of overflow, 30 px
    // gives 0.5. The lower bound of 1 prevents 0 / 0 on a page that doesn't overflow.
    const distance = Math.min(LONGEST_FADE_PX, Math.max(1, page.scrollHeight - page.clientHeight))
    const fade = Math.min(1, page.scrollTop / distance)
    page.style.setProperty('--head-fade', String(fade))
    // Setting the same boolean again changes nothing, so React redraws when the threshold is
    // crossed, not at each scroll event. Over the longest distance that is just past 6 px.
    setBarUsable(fade > 0.05)
  }
  return { isBarUsable, onScroll }
}

/**
 * While the bar is faded out, inert keeps its copy of the buttons from taking clicks or focus.
 */
export function ListHead({ buttons, isBarUsable }: { buttons: ReactNode; isBarUsable: boolean }) {
  const ledgerName = useLedgerStore((state) => state.currentLedger?.name)
  const period = useLedgerStore((state) => state.currentPeriod)
  return (
    <>
      <div className="sticky -top-3.5 z-20 -mb-3 h-0 shrink-0 wide:-top-4">
        <div
          inert={!isBarUsable}
          className="absolute -inset-x-4 top-0 translate-y-[calc(-10px*(1-var(--head-fade,0)))] border-b border-line bg-sheet px-4 py-2 opacity-(--head-fade,0) transition-[opacity,translate] duration-[120ms] wide:-inset-x-5 wide:px-5"
        >
          <Toolbar>{buttons}</Toolbar>
        </div>
      </div>
      <div className="flex shrink-0 translate-y-[calc(-14px*var(--head-fade,0))] flex-col gap-3 opacity-[calc(1-var(--head-fade,0))] transition-[opacity,translate] duration-[120ms]">
        <PageHead
          title="凭证管理"
          badge={
            <p className="text-note text-muted">
              当前账套：{ledgerName ?? '未选择'} | 会计期间：{period || '未选择'}
            </p>
          }
          note="支持按状态筛选、批量审核、记账、反审核、反记账、删除，并可双击凭证进入查看或编辑流程。"
        />
        <Toolbar>{buttons}</Toolbar>
      </div>
    </>
  )
}
