import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * What Ctrl with a letter does on the page in front: `<Page ref={usePageCommands({ s: save })}>`. The focus may stand
 * above the page, too, where somebody has just chosen a month. An open dialog has the keys for itself.
 */
export function usePageCommands(commands: Record<string, () => void>): RefObject<HTMLElement | null> {
  const page = useRef<HTMLElement>(null)
  const latest = useRef(commands)
  useLayoutEffect(() => {
    latest.current = commands
  })

  useEffect(() => {
    // Where nothing on the page has the focus, the panel around it has.
    const panel = page.current?.closest<HTMLElement>('[role="tabpanel"]') ?? page.current
    function press(event: KeyboardEvent) {
      const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey
      const command = isCommand && latest.current[event.key.toLowerCase()]
      const target = event.target as HTMLElement
      const isOnPage = panel?.contains(target)
      if (!command || !(isOnPage || (panel?.checkVisibility() && isInFrame(target)))) return
      event.preventDefault()
      if (event.repeat) return
      if (isOnPage) leaveAndEnter(target)
      command()
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])

  return page
}

/** Header, menu and tabs stand around the pages. */
function isInFrame(target: HTMLElement): boolean {
  const isDialogOpen = document.querySelector('[role="dialog"], [role="alertdialog"]') !== null
  return (
    !isDialogOpen && (target === document.body || target.closest('header, nav, [role="tablist"]') !== null)
  )
}

/** A date is told by its field only when that is left. */
function leaveAndEnter(field: HTMLElement) {
  field.blur()
  field.focus({ preventScroll: true })
}
