import type { Dialog } from '@base-ui/react/dialog'
import { type RefObject, useLayoutEffect, useRef } from 'react'

// A typist doesn't wait for a dialog to fade in or out. It has the keyboard from the moment it shows, and the screen
// has it back from the moment it is answered.

/** For `actionsRef`: a closed dialog is gone at once, and gives the focus back with that. */
export function useGoneWhenClosed(isOpen: boolean): RefObject<Dialog.Root.Actions | null> {
  const actions = useRef<Dialog.Root.Actions>(null)
  const wasOpen = useRef(isOpen)
  useLayoutEffect(() => {
    if (wasOpen.current && !isOpen) actions.current?.unmount()
    wasOpen.current = isOpen
  }, [isOpen])
  return actions
}

/** For `initialFocus`, which would wait a frame: focuses the wanted control now, else the first, else the dialog. */
export function focusAtOnce(dialog: HTMLElement | null, wanted?: HTMLElement | null): false {
  if (!dialog || dialog.contains(document.activeElement)) return false
  const place = wanted ?? findFirstControl(dialog) ?? dialog
  place.focus({ preventScroll: place === dialog })
  return false
}

function findFirstControl(dialog: HTMLElement): HTMLElement | undefined {
  return [...dialog.querySelectorAll<HTMLElement>('input, textarea, button, [tabindex]')].find(
    (control) => control.tabIndex >= 0 && !control.matches(':disabled') && control.checkVisibility(),
  )
}

/** While a dialog closes, its screen may already have given the focus to another field. */
export function hasFocusMovedOn(dialog: HTMLElement | null): boolean {
  const { activeElement, body } = document
  return activeElement !== body && !dialog?.contains(activeElement)
}

/**
 * An Enter acts where it went down. When that opens or closes a dialog, the rest of the same press must not work the
 * button or form that has the focus now. Returns the function that ends it.
 */
export function keepEnterInPlace(): () => void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let pressed: EventTarget | null = null
  function note({ target }: KeyboardEvent) {
    pressed = target
  }
  function dropStray(event: KeyboardEvent) {
    if (event.key === 'Enter' && event.target !== pressed) event.preventDefault()
  }
  window.addEventListener('keydown', note, options)
  window.addEventListener('keypress', dropStray, options)
  return () => listening.abort()
}
