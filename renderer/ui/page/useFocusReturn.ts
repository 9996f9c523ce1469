import { type FocusEvent, type RefObject, useEffect, useRef } from 'react'

/**
 * A control that is disabled drops the focus. When the action is over it gets it back, or the fallback does where it
 * stays disabled. Gives the handler for `onFocus` of the element around the controls.
 */
export function useFocusReturn(isBusy: boolean, fallback?: RefObject<HTMLElement | null>) {
  const lastFocused = useRef<HTMLElement | null>(null)
  useEffect(() => {
    const control = lastFocused.current
    if (isBusy || !control) return
    const focused = document.activeElement
    const hasMovedOn = focused !== document.body && focused !== control
    if (hasMovedOn) return
    const target = control.isConnected && !control.matches(':disabled') ? control : fallback?.current
    target?.focus({ preventScroll: true })
  }, [isBusy, fallback])
  return (event: FocusEvent<HTMLElement>) => {
    lastFocused.current = event.target
  }
}
