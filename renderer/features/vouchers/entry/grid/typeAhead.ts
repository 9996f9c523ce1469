/**
 * Takes the keys of a typist who goes on while a new voucher is being saved and its fields are closed, and types them
 * into the next voucher. They land in a field of their own, so that an input method can begin a word there.
 */
export function createTypeAhead() {
  let field: HTMLInputElement | null = null
  /** Texts, and the keys that do something. */
  let keys: (string | KeyboardEvent)[] = []
  let isComposing = false
  /** Pressed in the middle of a word, which belongs before it. */
  let saveAfterWord: KeyboardEvent | null = null
  /** Leads from here into the next voucher, once the word is finished. */
  let enterLater: (() => void) | null = null
  let isTyping = false

  function register(element: HTMLInputElement | null) {
    field = element
    // For everybody else the focus is where it was.
    element?.addEventListener('focusin', (event) => event.stopPropagation())
    element?.addEventListener('keydown', keepCommand)
    element?.addEventListener('input', keepText)
    element?.addEventListener('compositionstart', () => {
      isComposing = true
    })
    element?.addEventListener('compositionend', () => {
      isComposing = false
      keepText()
      if (saveAfterWord && hasFocus()) keys.push(saveAfterWord)
      saveAfterWord = null
      if (enterLater) void typeInto(enterLater)
    })
  }

  function keepCommand(event: KeyboardEvent) {
    const isSave = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 's'
    if (!isSave && !['Enter', 'Tab', 'Backspace'].includes(event.key)) return
    event.preventDefault()
    event.stopPropagation()
    if (isComposing) saveAfterWord = event
    else keys.push(event)
  }

  function keepText() {
    if (isComposing || !field?.value) return
    if (hasFocus()) keys.push(field.value)
    field.value = ''
  }

  const hasFocus = () => document.activeElement === field

  /** A new voucher is on its way into the books: what is typed now belongs to the next one. */
  function open() {
    field?.focus({ preventScroll: true })
  }

  /** The voucher was refused and stands there as before: none of the keys was meant for it. */
  function close() {
    if (isTyping || enterLater) return
    // A word that is cut off here goes with the keys before it.
    field?.blur()
    keys = []
  }

  /** The next voucher stands, and `enter` gives the focus to it, unless it is closed to changes. */
  async function typeInto(enter: () => void) {
    enterLater = isComposing ? enter : null
    if (isComposing) return
    enter()
    if (isTyping || hasFocus()) return
    isTyping = true
    for (let key = await takeKey(); key; key = await takeKey()) press(key)
    isTyping = false
  }

  /** The screen has followed the key before. None is taken while the next voucher is being saved in its turn. */
  async function takeKey() {
    await null
    if (hasFocus()) return undefined
    if (!findPage(document.activeElement)) keys = []
    return keys.shift()
  }

  return { register, open, close, typeInto }
}

/** Does what the key would have done in the focused field. */
function press(key: string | KeyboardEvent) {
  if (typeof key === 'string') {
    document.execCommand('insertText', false, key)
  } else if (document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', key))) {
    if (key.key === 'Backspace') document.execCommand('delete')
    if (key.key === 'Tab') goToNextControl(key.shiftKey ? -1 : 1)
  }
}

function goToNextControl(step: 1 | -1) {
  const focused = document.activeElement!
  const controls = [...findPage(focused)!.querySelectorAll<HTMLElement>('input, button')].filter(
    (control) => control.tabIndex === 0 && !control.matches(':disabled'),
  )
  const next = controls[controls.indexOf(focused as HTMLElement) + step]
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

/** The page around a control: the date stands above the grid. While the page itself has the focus, no key is wanted. */
function findPage(control: Element | null) {
  return control?.parentElement?.closest('[role="tabpanel"]')
}
