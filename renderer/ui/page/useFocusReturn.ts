import { type FocusEvent, useEffect, useEffectEvent, useRef } from 'react'

/** The last one is a question that has just been answered: it would give the focus back to a disabled button. */
const LOST_FOCUS = 'body, :disabled, [role="alertdialog"][data-closed] *'

/**
 * A control that an action switches off drops the focus. When the action is over, the fallback gets it. With the
 * returned handler as `onFocus` of the element around the controls, the control itself gets it back if it can.
 */
export function useFocusReturn(isBusy: boolean, findFallback?: () => HTMLElement | null) {
  const lastFocused = useRef<HTMLElement | null>(null)
  const wasBusy = useRef(false)
  const giveBack = useEffectEvent(() => {
    const control = lastFocused.current
    const isUsable = control?.isConnected && !control.matches(':disabled')
    rescueFocus(isUsable ? control : findFallback?.(), { preventScroll: true })
  })
  useEffect(() => {
    if (wasBusy.current && !isBusy) giveBack()
    wasBusy.current = isBusy
  }, [isBusy])
  return (event: FocusEvent<HTMLElement>) => {
    lastFocused.current = event.target
  }
}

/** Puts the focus on the place if it has been lost. Whoever has gone on to another control stays there. */
export function rescueFocus(place: HTMLElement | null | undefined, options?: FocusOptions): void {
  if (document.activeElement?.matches(LOST_FOCUS)) place?.focus(options)
}
