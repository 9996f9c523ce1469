import { type RefObject, useEffect } from 'react'

/** Puts the cursor where the work on a page begins, unless the user has gone on to something else by now. */
export function useOpeningFocus(field: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const focused = document.activeElement
    if (focused?.role === 'tabpanel' && focused.contains(field.current)) field.current?.focus()
  }, [field])
}
