import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * What Ctrl with a letter does, wherever on the page the focus stands: `<Page ref={usePageCommands({ s: save })}>`.
 * A dialog of the page has the keys for itself.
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
      if (!command) return
      event.preventDefault()
      if (event.repeat) return
      leaveAndEnter(event.target as HTMLElement)
      command()
    }
    panel?.addEventListener('keydown', press)
    return () => panel?.removeEventListener('keydown', press)
  }, [])

  return page
}

/** A date is told by its field only when that is left. */
function leaveAndEnter(field: HTMLElement) {
  field.blur()
  field.focus({ preventScroll: true })
}
