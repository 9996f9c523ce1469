const MOUSE_EVENTS = ['mousedown', 'mouseup', 'click', 'dblclick'] as const

/**
 * Makes a double click one click: call it from the first. The second is dropped wherever it lands, for the first may
 * have done its work by then, closed its dialog or put another under the pointer.
 */
export function dropSecondClick(): void {
  const listening = new AbortController()
  function drop(event: MouseEvent) {
    if (event.detail > 1) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else if (event.type === 'mousedown') listening.abort()
  }
  for (const type of MOUSE_EVENTS) {
    window.addEventListener(type, drop, { capture: true, signal: listening.signal })
  }
}

/** As long as systems wait for the second click of a double click. */
const SECOND_PRESS_MS = 500

/** For Enter and the space bar on one button. */
export function createKeyPresses() {
  let lastPress = Number.NEGATIVE_INFINITY
  return {
    /** Tells whether a click is a second press. */
    isSecond({ detail, timeStamp }: Pick<MouseEvent, 'detail' | 'timeStamp'>): boolean {
      // Only the mouse counts its clicks.
      if (detail > 0) return false
      const isSecond = timeStamp - lastPress < SECOND_PRESS_MS
      lastPress = timeStamp
      return isSecond
    },
    /** Whoever has been at another control comes back for something new. */
    forget() {
      lastPress = Number.NEGATIVE_INFINITY
    },
  }
}
