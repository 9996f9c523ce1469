import { useContext } from 'react'
import { panelId } from '../../state/workspace/workspaceIds.ts'
import { WorkspaceTab } from '../../state/workspace/workspaceTab.ts'

/** Finds the panel around this page. With the focus there, the page's keys work on. */
export function useTabPanel(): () => HTMLElement | null {
  const tabId = useContext(WorkspaceTab)
  return () => (tabId === null ? null : document.getElementById(panelId(tabId)))
}
