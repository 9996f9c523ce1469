import { Dialog } from '@base-ui/react/dialog'
import { useContext } from 'react'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { WorkspaceTab } from '../../state/workspace/workspaceTab.ts'
import { useGoneWhenClosed } from './keyboard.ts'

/**
 * The root of every dialog inside a page. Dialogs lie above the whole window, so this one keeps them closed while
 * their page's tab is hidden or a ledger dialog is open. The page is not told and finds its dialog as it was.
 */
export function Root<Payload>({ open, ...rest }: Dialog.Root.Props<Payload>) {
  const tabId = useContext(WorkspaceTab)
  const activeTabId = useUIStore((state) => (state.ledgerDialog ? null : state.activeTabId))
  const isOpen = tabId !== null && tabId !== activeTabId ? false : open
  const actions = useGoneWhenClosed(isOpen === true)
  return <Dialog.Root {...rest} actionsRef={actions} open={isOpen} />
}

export function sleep(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds))
}
