/**
 * While a Chinese word is being composed, its keys belong to the input method: the Enter that takes a word
 * and the Escape that drops it are no commands. This stops such keys at the window, before any field, dialog or
 * screen hears them, so that no screen has to think of it.
 */
export function keepCompositionKeys(target: Window): () => void {
  const stop = (event: KeyboardEvent) => {
    if (!belongsToInputMethod(event)) return
    event.stopImmediatePropagation()
    // Where the input method lets its Enter through, the browser itself would submit the form.
    if (event.key === 'Enter') event.preventDefault()
  }
  target.addEventListener('keydown', stop, { capture: true })
  return () => target.removeEventListener('keydown', stop, { capture: true })
}

/**
 * 229 is the code that browsers give to keys which the input method has taken. Of those that it lets through in the
 * middle of a word, only Ctrl with a letter is a command.
 */
function belongsToInputMethod(event: KeyboardEvent): boolean {
  const isCommand = (event.ctrlKey || event.metaKey) && event.key.length === 1
  return event.keyCode === 229 || (event.isComposing && !isCommand)
}
