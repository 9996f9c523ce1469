import { useContext, useEffect, useEffectEvent, useRef } from 'react'
import { useUIStore } from '../workspace/uiStore.ts'
import { WorkspaceTab } from '../workspace/workspaceTab.ts'

/** Whether the tab that holds this component is in front. What lies outside every tab always is. */
export function useIsTabShown(): boolean {
  const tabId = useContext(WorkspaceTab)
  return useUIStore(({ activeTabId }) => tabId === null || tabId === activeTabId)
}

/**
 * Runs `load` when the page opens and whenever `subject` is another value. A hidden tab waits until it is shown: of
 * ten open tabs only the one in front asks for anything when the ledger changes.
 */
export function useLoadWhenShown(subject: unknown, load: () => unknown): void {
  const isShown = useIsTabShown()
  const loaded = useRef<{ subject: unknown } | null>(null)
  const runLoad = useEffectEvent(load)
  useEffect(() => {
    if (!isShown || (loaded.current && loaded.current.subject === subject)) return
    loaded.current = { subject }
    runLoad()
  }, [isShown, subject])
}
