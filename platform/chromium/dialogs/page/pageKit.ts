/** What the engine gives to a dialog's page. */
interface PanelLink {
  send(value: unknown): void
  onMessage(listener: (value: unknown) => void): void
}

export type PageKit = ReturnType<typeof createPageKit>

/**
 * What all dialog pages share. It runs in the page and is handed there as text, like every function of this
 * folder: none of them may use anything but its arguments and the page.
 */
export function createPageKit(panel: PanelLink, iconShapes: Record<string, string>) {
  const waiting = new Map<number, (reply: unknown) => void>()
  let lastId = 0
  panel.onMessage((message) => {
    const { id, reply } = message as { id: number; reply: unknown }
    waiting.get(id)?.(reply)
    waiting.delete(id)
  })

  function ask(question: unknown): Promise<unknown> {
    lastId += 1
    const { promise, resolve } = Promise.withResolvers<unknown>()
    waiting.set(lastId, resolve)
    panel.send({ id: lastId, question })
    return promise
  }

  function build<Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    attributes: Record<string, string>,
    ...children: (Node | string)[]
  ): HTMLElementTagNameMap[Tag] {
    const element = document.createElement(tag)
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    element.append(...children)
    return element
  }

  function icon(name: string): Element {
    const holder = document.createElement('template')
    holder.innerHTML = `<svg viewBox="0 0 24 24" class="icon" aria-hidden="true"><path d="${iconShapes[name]}"/></svg>`
    return holder.content.firstElementChild!
  }

  function button(label: string, look: 'primary' | 'plain' | 'danger', press: () => void): HTMLButtonElement {
    const element = build('button', { type: 'button', class: look }, label)
    element.addEventListener('click', press)
    return element
  }

  /** What Tab or the arrows walk through: it lies in the innermost open question. */
  function listStops(selector: string): HTMLElement[] {
    const scope = document.querySelector('dialog[open]') ?? document.body
    return [...scope.querySelectorAll<HTMLElement>(selector)].filter(
      (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.offsetParent !== null,
    )
  }

  function moveFocus(stops: HTMLElement[], step: number): void {
    const from = stops.indexOf(document.activeElement as HTMLElement)
    const next = from < 0 && step < 0 ? stops.length - 1 : (from + step + stops.length) % stops.length
    const stop = stops[next]
    stop?.focus()
    // What stands in a field gives way to what is typed, as after any other Tab.
    if (stop instanceof HTMLInputElement) stop.select()
  }

  /** A press beside everything, or another window in front, takes the focus from its element: it gets it back. */
  function keepFocus(): void {
    let latest: HTMLElement | null = null
    document.addEventListener('focusin', (event) => {
      latest = event.target as HTMLElement
    })
    const restore = () => {
      if (document.activeElement === document.body) latest?.focus()
    }
    window.addEventListener('focus', restore)
    document.addEventListener('keydown', restore, { capture: true })
  }

  /** Tab stays inside, arrows walk along the buttons, Escape cancels. */
  function handleKeys(cancel: () => void): void {
    keepFocus()
    document.addEventListener(
      'keydown',
      (event) => {
        if (belongsToInput(event)) return
        const inButtons = Boolean(document.activeElement?.closest('.buttons'))
        // The Enter that opened the dialog may still be held down: it must not press anything here.
        if (event.key === 'Enter' && event.repeat) event.stopImmediatePropagation()
        else if (event.key === 'Tab')
          moveFocus(listStops('button, input, select, [tabindex]'), event.shiftKey ? -1 : 1)
        else if (inButtons && event.key === 'ArrowRight') moveFocus(listStops('.buttons button'), 1)
        else if (inButtons && event.key === 'ArrowLeft') moveFocus(listStops('.buttons button'), -1)
        else if (event.key === 'Escape' && !document.querySelector('dialog[open]')) cancel()
        else return
        event.preventDefault()
      },
      { capture: true },
    )
  }

  /** While a word is being composed, its keys belong to the input method. */
  function belongsToInput(event: KeyboardEvent): boolean {
    return event.isComposing || event.keyCode === 229
  }

  /** Asks something in front of the dialog; Escape and the cancel button answer false. */
  function askInFront(question: HTMLElement[], confirm: HTMLButtonElement): Promise<boolean> {
    const { promise, resolve } = Promise.withResolvers<boolean>()
    const cancel = button('取消', 'plain', () => box.close())
    const box = build(
      'dialog',
      { class: 'panel question' },
      ...question,
      build('div', { class: 'buttons' }, cancel, confirm),
    )
    confirm.addEventListener('click', () => box.close('yes'))
    box.addEventListener('close', () => {
      box.remove()
      resolve(box.returnValue === 'yes')
    })
    document.body.append(box)
    box.showModal()
    return promise
  }

  return { ask, build, icon, button, handleKeys, belongsToInput, askInFront }
}
