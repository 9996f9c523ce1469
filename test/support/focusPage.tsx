/*
 * Puts a button beside two inputs and lets a test mount them and end the button's action by hand,
 * through two functions on `window`.
 */
import { useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { useFocusReturn } from '../../renderer/ui/index.ts'

/** For `useFocusReturn.browser.test.ts`: a button that is off while its action runs, and may stay off after it. */
function FocusPage({ isWatched }: { isWatched: boolean }) {
  const [{ isBusy, isOff }, setState] = useState({ isBusy: false, isOff: false })
  const neighbour = useRef<HTMLInputElement>(null)
  // The neighbour is looked up through a function because the ref is still null during the first
  // render.
  const remember = useFocusReturn(isBusy, () => neighbour.current)
  // Exists only once the page has rendered. `endAction(true)` ends the action but leaves the
  // button disabled, `endAction(false)` enables it again.
  window.endAction = (staysOff) => setState({ isBusy: false, isOff: staysOff })
  return (
    <fieldset onFocus={isWatched ? remember : undefined}>
      <button
        id="action"
        type="button"
        disabled={isOff}
        onClick={() => setState({ isBusy: true, isOff: true })}
      >
        保存
      </button>
      <input id="neighbour" ref={neighbour} />
      <input id="other" />
    </fieldset>
  )
}

const root = createRoot(document.getElementById('root')!)
// A new key makes React mount a new page, so each call starts with an enabled button and no action
// running.
window.showFocusPage = (isWatched) => root.render(<FocusPage key={performance.now()} isWatched={isWatched} />)

declare global {
  interface Window {
    showFocusPage: (isWatched: boolean) => void
    endAction: (staysOff: boolean) => void
  }
}
