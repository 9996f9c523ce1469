import { type RefObject, useEffect, useRef } from 'react'

/**
 * Closing, executing and saving each switch off the button that began them. The focus then goes to the page, from
 * where the keys work on: `<Page ref={useFocusAfterAction(isRunning)}>`.
 */
export function useFocusAfterAction(isRunning: boolean): RefObject<HTMLElement | null> {
  const page = useRef<HTMLElement>(null)
  const hasRun = useRef(false)
  useEffect(() => {
    hasRun.current ||= isRunning
    if (isRunning || !hasRun.current) return
    const focused = document.activeElement
    // A question that has just been answered would give it back to that button.
    if (focused?.matches('body, :disabled, [role="alertdialog"][data-closed] *')) {
      page.current?.closest<HTMLElement>('[role="tabpanel"]')?.focus({ preventScroll: true })
    }
  }, [isRunning])
  return page
}
