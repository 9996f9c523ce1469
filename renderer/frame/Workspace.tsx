import { type FocusEvent, useLayoutEffect, useRef } from 'react'
import { BLANK_TAB_COMPONENT, type TabDescriptor } from '../state/workspace/tabs.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { panelId, tabButtonId } from '../state/workspace/workspaceIds.ts'
import { WorkspaceTab } from '../state/workspace/workspaceTab.ts'
import { componentMap } from './componentMap.tsx'
import { PageBoundary } from './PageBoundary.tsx'
import { PlaceholderPage } from './PlaceholderPage.tsx'

/** The pages of all open tabs. They stay mounted, so that nothing typed is lost while another one shows. */
export function Workspace() {
  const tabs = useUIStore((state) => state.tabs)
  const activeTabId = useUIStore((state) => state.activeTabId)
  return tabs.map((tab) => <Panel key={tab.id} tab={tab} isActive={tab.id === activeTabId} />)
}

function Panel({ tab, isActive }: { tab: TabDescriptor; isActive: boolean }) {
  const panel = useRef<HTMLDivElement>(null)
  const rememberFocus = useReturningFocus(panel, isActive)
  return (
    <div
      ref={panel}
      id={panelId(tab.id)}
      role="tabpanel"
      aria-labelledby={tabButtonId(tab.id)}
      aria-hidden={!isActive}
      hidden={!isActive}
      tabIndex={-1}
      onFocus={rememberFocus}
      className="h-full outline-none"
    >
      <WorkspaceTab value={tab.id}>
        <PageBoundary key={tab.restartCount}>
          <TabPage tab={tab} isActive={isActive} />
        </PageBoundary>
      </WorkspaceTab>
    </div>
  )
}

function TabPage({ tab, isActive }: { tab: TabDescriptor; isActive: boolean }) {
  const { title, componentType, params } = tab
  if (componentType === BLANK_TAB_COMPONENT) return null
  const Page = componentMap[componentType] ?? PlaceholderPage
  return <Page {...{ title, componentType }} {...params} isActive={isActive} />
}

/**
 * A page that comes back to the front takes the focus where it was left, unless the user is at work outside the
 * pages. So one goes on typing at once, and the focus is never lost with a closed tab or menu.
 */
function useReturningFocus(panel: React.RefObject<HTMLDivElement | null>, isActive: boolean) {
  const lastFocused = useRef<HTMLElement | null>(null)
  const isMenuOpen = useUIStore((state) => state.isMenuSuspended)

  useLayoutEffect(() => {
    const focused = document.activeElement
    const isElsewhere = focused && focused !== document.body && !focused.closest('[role="tabpanel"]')
    if (!isActive || isMenuOpen || isElsewhere || panel.current?.contains(focused)) return
    const place = lastFocused.current?.isConnected ? lastFocused.current : panel.current
    place?.focus({ preventScroll: true })
  }, [isActive, isMenuOpen, panel])

  return (event: FocusEvent<HTMLElement>) => {
    // Dialogs of the page report here too, though they lie elsewhere; they care for their own focus.
    if (event.currentTarget.contains(event.target)) lastFocused.current = event.target
  }
}
