import { useContext, useId, useLayoutEffect } from 'react'
import { create } from 'zustand'
import { WorkspaceTab } from './workspaceTab.ts'

/** What a screen would lose if the window closed now. */
export interface EditNotice {
  /** The line that the close confirmation lists, such as "凭证录入 · 新增凭证". */
  label: string
  saving?: boolean
  /** Finds the element to focus when the user goes back to the edit. */
  selector?: string
  /** Runs when the user goes back, before the focus moves: clears a filter that hides the edited row. */
  reveal?: () => void
  /** Whether the edit would go with a change to another working period. Most outlast it. */
  isLostIn?: (period: string) => boolean
}

export interface EditRegistration {
  /** The workspace tab whose page registered it; null outside every tab. */
  tabId: string | null
  items: EditNotice[]
}

/** The unsaved edits of all screens, by registration, in the order in which they came. */
export const useEdits = create<Record<string, EditRegistration>>()(() => ({}))

export type ListedEdit = EditNotice & Pick<EditRegistration, 'tabId'>

/** Every unsaved edit with the tab in which it lies. */
export function listEdits(registrations = useEdits.getState()): ListedEdit[] {
  return Object.values(registrations).flatMap(({ tabId, items }) => items.map((item) => ({ ...item, tabId })))
}

export function remove(id: string): void {
  const edits = useEdits.getState()
  if (!(id in edits)) return
  const { [id]: _, ...rest } = edits
  useEdits.setState(rest, true)
}

/** Registers a screen's list of unsaved edits; called on every render, with an empty list when there are none. */
export function useEditNotices(items: EditNotice[]): void {
  const id = useId()
  const tabId = useContext(WorkspaceTab)
  useLayoutEffect(() => {
    if (items.length === 0) remove(id)
    else register(id, { tabId, items })
  })
  useLayoutEffect(() => () => remove(id), [id])
}

/** The one-notice form: `label` is unsaved while `dirty` or `saving`. */
export function useUnsaved(label: string, dirty: boolean, saving = false, selector?: string): void {
  useEditNotices(dirty || saving ? [{ label, saving, selector }] : [])
}

let workCount = 0

/**
 * Holds the window open until the work has ended. The work goes on when its page is closed or begins afresh for
 * another ledger, so its notice belongs to no tab.
 */
export async function holdWindowFor<Result>(label: string, work: Promise<Result>): Promise<Result> {
  const id = `work-${++workCount}`
  register(id, { tabId: null, items: [{ label, saving: true }] })
  try {
    return await work
  } finally {
    remove(id)
  }
}

/**
 * Screens register on every render. Storing only what changed keeps the close confirmation, which is drawn from
 * this store, from drawing itself for ever. New functions are taken over silently: nothing on screen shows them.
 */
function register(id: string, next: EditRegistration): void {
  const stored = useEdits.getState()[id]
  if (!stored || !isSame(stored, next)) {
    useEdits.setState({ [id]: next })
    return
  }
  stored.items.forEach((item, index) => {
    item.reveal = next.items[index]?.reveal
    item.isLostIn = next.items[index]?.isLostIn
  })
}

function isSame(stored: EditRegistration, next: EditRegistration): boolean {
  return (
    stored.tabId === next.tabId &&
    stored.items.length === next.items.length &&
    stored.items.every((item, index) => {
      const other = next.items[index]!
      return (
        item.label === other.label &&
        Boolean(item.saving) === Boolean(other.saving) &&
        item.selector === other.selector
      )
    })
  )
}
