import { type FocusEvent, useEffect, useRef } from 'react'

/** A control loses the focus when it is disabled. It gets it back when the work is done. */
export function useKeptFocus(isDisabled: boolean) {
  const last = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!isDisabled && document.activeElement === document.body) last.current?.focus({ preventScroll: true })
  }, [isDisabled])
  return (event: FocusEvent<HTMLElement>) => {
    last.current = event.target
  }
}
