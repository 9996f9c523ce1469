/*
 * Draws the open tabs as a scrollable tab list with a button for a blank one behind it. The UI
 * store holds the tabs and which is active; closing goes through `leaveTab`, by the "×" or by a
 * double click. One ref shared by the tabs remembers where a click sequence began, and each tab
 * observes for itself whether the edge of the bar cuts it.
 */
import { Plus, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { TabDescriptor } from '../state/workspace/tabs.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { panelId, tabButtonId } from '../state/workspace/workspaceIds.ts'
import { classes } from '../ui/index.ts'
import { leaveTab } from './leaveTab.ts'

/** With this much of it in sight, a tab's title can be read. */
const WHOLE = 0.85

export function TabBar() {
  const tabs = useUIStore((state) => state.tabs)
  const activeTabId = useUIStore((state) => state.activeTabId)
  const addBlankTab = useUIStore((state) => state.addBlankTab)
  // The first click may close a tab and move its neighbour under the pointer: a double click counts only where
  // both clicks met the same tab.
  const clickedTabId = useRef<string | null>(null)
  return (
    <div className="flex h-9 shrink-0 items-end border-b border-line bg-ground px-2">
      <div
        role="tablist"
        aria-label="工作标签"
        onWheel={(event) => {
          // A plain wheel turns vertically while the bar overflows sideways, so its movement is
          // added to the horizontal scroll.
          event.currentTarget.scrollLeft += event.deltaY
        }}
        className="flex min-w-0 items-end overflow-x-auto [scrollbar-width:none]"
      >
        {tabs.map((tab) => (
          <Tab key={tab.id} tab={tab} isActive={tab.id === activeTabId} clickedTabId={clickedTabId} />
        ))}
      </div>
      <button
        type="button"
        aria-label="新增空白标签"
        title="新增空白标签"
        onMouseDown={leaveFocusToPage}
        onClick={addBlankTab}
        className="mx-1 mb-1 flex size-6 shrink-0 items-center justify-center rounded-control border border-transparent text-muted hover:bg-picked hover:text-ink focus-ring"
      >
        <Plus size={14} aria-hidden />
      </button>
    </div>
  )
}

interface TabProps {
  tab: TabDescriptor
  isActive: boolean
  /**
   * The one ref of the bar, not one per tab: a tab must be able to see that the sequence began on
   * another.
   */
  clickedTabId: React.RefObject<string | null>
}

function Tab({ tab, isActive, clickedTabId }: TabProps) {
  const element = useRef<HTMLDivElement>(null)
  const isCut = useIsCut(element)
  const setActiveTab = useUIStore((state) => state.setActiveTab)

  // Brings the tab into sight when it becomes active, and again on a resize, since a narrower
  // window can push it out. Inactive tabs register no listener.
  useEffect(() => {
    if (!isActive) return
    const show = () => element.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    show()
    window.addEventListener('resize', show)
    return () => window.removeEventListener('resize', show)
  }, [isActive])

  function press(event: KeyboardEvent) {
    // Keys pressed on the "×" bubble up to here. Without this check Enter there would select the
    // tab, and `preventDefault` would suppress the button's own click.
    if (event.target !== event.currentTarget) return
    // Arrows move only the focus; Enter or Space activates. At either end the sibling is null and
    // the focus stays.
    if (event.key === 'Enter' || event.key === ' ') setActiveTab(tab.id)
    else if (event.key === 'ArrowRight') focusTab(element.current?.nextElementSibling)
    else if (event.key === 'ArrowLeft') focusTab(element.current?.previousElementSibling)
    else return
    event.preventDefault()
  }

  return (
    <div
      ref={element}
      id={tabButtonId(tab.id)}
      role="tab"
      aria-selected={isActive}
      aria-controls={panelId(tab.id)}
      tabIndex={isActive ? 0 : -1}
      title={`${tab.title}（双击可关闭）`}
      onMouseDown={leaveFocusToPage}
      onClick={(event) => {
        // `detail` counts the clicks of a sequence, so the second click does not overwrite the tab
        // noted by the first. If the first closed tab A by its "×", the ref is null, and a double
        // click that ends on neighbour B closes nothing.
        if (event.detail <= 1) clickedTabId.current = tab.id
        setActiveTab(tab.id)
      }}
      onDoubleClick={() => clickedTabId.current === tab.id && leaveTab(tab)}
      onKeyDown={press}
      className={classes(
        'flex h-8 max-w-[220px] shrink-0 items-center gap-1 rounded-t-control border border-b-0 pr-1.5 pl-3 select-none focus-ring-inside',
        isActive
          ? '-mb-px h-[33px] border-line bg-sheet font-semibold'
          : 'border-transparent text-muted hover:bg-hover hover:text-ink',
        isCut && !isActive && 'opacity-40 hover:opacity-100',
      )}
    >
      <span className="truncate">{tab.title}</span>
      <button
        type="button"
        aria-label={`关闭${tab.title}`}
        tabIndex={isActive ? 0 : -1}
        onClick={(event) => {
          // Otherwise the click would reach the tab as well, which would note and activate what is
          // being closed.
          event.stopPropagation()
          // The second click of a double click may land on the "×" of the neighbour that has moved
          // up; it must not close that one too.
          if (event.detail > 1) return
          clickedTabId.current = null
          leaveTab(tab)
        }}
        onDoubleClick={(event) => event.stopPropagation()}
        className={classes(
          'flex size-5 shrink-0 items-center justify-center rounded-control border border-transparent text-faint hover:bg-picked hover:text-ink focus-ring',
          isCut && 'invisible',
        )}
      >
        <X size={12} aria-hidden />
      </button>
    </div>
  )
}

/** A tab that the edge of the bar cuts shows no "×": nobody could tell what that would close. */
function useIsCut(tab: React.RefObject<HTMLElement | null>): boolean {
  const [isCut, setCut] = useState(false)
  useEffect(() => {
    // The root is the tab list itself, so scrolling within the bar counts. The threshold equals
    // the limit compared against, so a report comes when it is crossed: with 160 of 200 px in
    // sight the ratio is 0.8 and the tab is cut. The last change of a batch is the latest.
    const observer = new IntersectionObserver(
      (changes) => setCut(changes.at(-1)!.intersectionRatio < WHOLE),
      {
        root: tab.current!.parentElement,
        threshold: WHOLE,
      },
    )
    observer.observe(tab.current!)
    return () => observer.disconnect()
  }, [tab])
  return isCut
}

/** After a click one goes on typing in the page: the tab takes no focus, and header and sidebar give it up. */
function leaveFocusToPage(event: React.MouseEvent) {
  // Stops the browser from moving the focus on mouse down; the click itself still follows.
  event.preventDefault()
  const focused = document.activeElement
  // Once blurred, the focus falls to the body, which lets Workspace return it to the page. A
  // header or nav inside a page is exempt, for its field should keep the focus.
  const isInFrame = focused?.closest('header, nav') && !focused.closest('[role="tabpanel"]')
  if (isInFrame && focused instanceof HTMLElement) focused.blur()
}

function focusTab(element: Element | null | undefined) {
  if (element instanceof HTMLElement) element.focus()
}
