/** The ids join a tab and its page for screen readers. Tab ids may hold any sign: look elements up by id alone. */
export function panelId(tabId: string): string {
  return `workspace-tab-${tabId}`
}

export function tabButtonId(tabId: string): string {
  return `workspace-tab-button-${tabId}`
}
