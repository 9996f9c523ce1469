interface GuardOptions {
  /** The page asks before it closes. */
  asksToClose: boolean
  minWidth: number
  minHeight: number
  /** Developers keep the browser's tools: reload, inspect, its menu. */
  isDevelopment: boolean
}

/**
 * Runs in every page, from its own source, before the page's scripts: makes close attempts arrive, and keeps the
 * browser's shortcuts, menus and gestures out of the application. Text editing and zoom stay.
 */
export function guardPage({ asksToClose, minWidth, minHeight, isDevelopment }: GuardOptions): void {
  const editing =
    /^(a|c|v|x|y|z|0|\+|=|-|_|arrow.*|home|end|backspace|insert|enter| |control|shift|meta|alt)$/
  const isMac = navigator.platform.startsWith('Mac')
  const early = { capture: true } as const
  const refuse = (event: Event) => event.preventDefault()

  function isBrowserShortcut(event: KeyboardEvent): boolean {
    // The input method has taken this key. Those that it lets through reach the browser, also in mid-word.
    if (event.keyCode === 229) return false
    const key = event.key.toLowerCase()
    if (/^(f\d+|browser\w+|launch\w+)$/.test(key)) return key !== 'f11'
    // The browser's task manager would end the page without a question.
    if (key === 'escape' && event.shiftKey) return true
    // Ctrl with Alt types characters on many keyboards.
    if (event.altKey && event.ctrlKey) return false
    if (event.altKey) return !isMac && /^(arrowleft|arrowright|home|d|e|f)$/.test(key)
    if (!event.ctrlKey && !event.metaKey) return false
    return !editing.test(key) || (event.shiftKey && /^[acxy]$/.test(key))
  }

  function isEditable(target: EventTarget | null): boolean {
    return target instanceof Element && target.closest('input, textarea, [contenteditable]') !== null
  }

  function refuseLinkToNewWindow(event: MouseEvent): void {
    const link = event.target instanceof Element && event.target.closest('a[href]')
    if (link && (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey)) refuse(event)
  }

  /** The browser would leave the page and show the file. */
  function refuseDroppedFile(event: DragEvent): void {
    const takesFiles = event.target instanceof HTMLInputElement && event.target.type === 'file'
    if (event.dataTransfer?.types.includes('Files') && !takesFiles) refuse(event)
  }

  if (window === window.top) {
    if (asksToClose) addEventListener('beforeunload', refuse)
    // The browser has no smallest size for a window; on a small screen the screen is the limit.
    addEventListener('resize', () => {
      const width = Math.max(outerWidth, Math.min(minWidth, screen.availWidth))
      const height = Math.max(outerHeight, Math.min(minHeight, screen.availHeight))
      if (width !== outerWidth || height !== outerHeight) resizeTo(width, height)
    })
  }
  addEventListener('click', refuseLinkToNewWindow, early)
  addEventListener('auxclick', refuseLinkToNewWindow, early)
  addEventListener('dragover', refuseDroppedFile)
  addEventListener('drop', refuseDroppedFile)
  if (isDevelopment) return
  addEventListener('keydown', (event) => void (isBrowserShortcut(event) && refuse(event)), early)
  addEventListener('contextmenu', (event) => void (isEditable(event.target) || refuse(event)))
}
