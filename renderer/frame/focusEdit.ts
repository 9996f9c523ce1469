import { panelId } from '../state/workspace/workspaceIds.ts'

/** Some controls keep a hidden field beside them for forms: that one takes no focus. */
const FIRST_FIELD = 'input:enabled:not([aria-hidden="true"]), textarea:enabled, select:enabled'

/** Puts the focus on an unsaved edit: in the dialog that is open again, else on the page of its tab. */
export function focusEdit(
  { tabId, selector }: { tabId: string | null; selector?: string },
  confirmationId: string,
): void {
  const dialog = [...document.querySelectorAll('[role="dialog"][data-open]')].find(
    ({ id }) => id !== confirmationId,
  )
  const page = tabId === null ? document : document.getElementById(panelId(tabId))
  const root = dialog ?? page
  const field =
    (selector && root?.querySelector<HTMLElement>(selector)) || root?.querySelector<HTMLElement>(FIRST_FIELD)
  field?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}
