import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { GridCells } from './gridCells.ts'
import { type CellAddress, FIRST_CELL } from './rowEditing.ts'

/** Until when the page itself has the focus: until its fields open, or until the user goes on to one. */
type PageHold = 'until open' | 'until user' | null

/** Keeps the focus where the user is at work: the next key must land where it belongs. */
export function useEntryFocus(cells: GridCells, wanted: CellAddress | null, isSavingNew: boolean): void {
  const pageHold = useRef<PageHold>('until open')
  const wasSavingNew = useRef(false)

  // As soon as the cell stands, and with its text picked, as Tab does it.
  useLayoutEffect(() => {
    if (!wanted) return
    const isRefusal = wanted.rowIndex < 0
    if (!isRefusal) cells.lastFocusedCellRef.current = wanted
    const panel = findPanel(cells)
    const isElsewhere = !isFocusLost() && !panel?.contains(document.activeElement)
    // Whoever has gone on to the header while a voucher was being saved types there.
    if (isElsewhere && (isRefusal || wasSavingNew.current)) return
    if (!isRefusal) return void cells.typeAhead.typeInto(() => pick(cells.find(wanted)))
    pageHold.current = 'until user'
    panel?.focus({ preventScroll: true })
  }, [cells, wanted])

  useLayoutEffect(() => {
    wasSavingNew.current = isSavingNew
    if (isSavingNew) cells.typeAhead.open()
    else cells.typeAhead.close()
  }, [cells, isSavingNew])

  useLentFocus(cells, pageHold)
}

/**
 * A field or button that is disabled under the user's hands would lose the focus to nothing. The page takes it, and
 * gives it back when the element can have it again. A fresh page gives it to the first summary.
 */
function useLentFocus(cells: GridCells, pageHold: RefObject<PageHold>): void {
  const lastFocused = useRef<HTMLElement | null>(null)
  const isFocusUnderway = useFocusUnderway()

  useLayoutEffect(() => {
    const panel = findPanel(cells)
    const listening = new AbortController()
    const { signal } = listening
    const remember = ({ target }: FocusEvent) => {
      if (target === panel || !(target instanceof HTMLElement)) return
      lastFocused.current = target
      pageHold.current = null
    }
    const goBack = (event: KeyboardEvent) => {
      const isHeld = event.target === panel && pageHold.current === 'until user'
      const place = isHeld && event.key === 'Tab' && findPlace(cells, lastFocused.current)
      if (!place) return
      event.preventDefault()
      pick(place)
    }
    panel?.addEventListener('focusin', remember, { signal })
    panel?.addEventListener('keydown', goBack, { signal })
    return () => listening.abort()
  }, [cells, pageHold])

  useLayoutEffect(() => {
    const panel = findPanel(cells)
    const isLost = isFocusLost()
    if (!isLost && !(pageHold.current === 'until open' && document.activeElement === panel)) return
    if (isLost && isFocusUnderway()) return
    const place = findPlace(cells, lastFocused.current)
    if (place) {
      place.focus({ preventScroll: true })
    } else if (isLost) {
      pageHold.current = 'until open'
      panel?.focus({ preventScroll: true })
    }
  })
}

/** Where the user goes on, unless that is disabled. */
function findPlace(cells: GridCells, lastFocused: HTMLElement | null): HTMLElement | undefined {
  const place = lastFocused?.isConnected ? lastFocused : cells.find(FIRST_CELL)
  return place?.matches(':disabled') ? undefined : place
}

function isFocusLost(): boolean {
  const focused = document.activeElement
  return focused === null || focused === document.body || focused.matches(':disabled')
}

function pick(field: HTMLElement | null | undefined): void {
  field?.focus()
  if (field instanceof HTMLInputElement) field.select()
}

/**
 * Between two fields the focus is nowhere for a moment, and the one that is left may draw the screen anew just then: a
 * date, or the month above the page. The returned function tells whether the focus is on its way to a control.
 */
function useFocusUnderway(): () => boolean {
  const next = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    const note = ({ relatedTarget }: FocusEvent) => {
      next.current = relatedTarget instanceof HTMLElement ? relatedTarget : null
    }
    const forget = () => {
      next.current = null
    }
    document.addEventListener('focusout', note, options)
    document.addEventListener('focusin', forget, options)
    return () => listening.abort()
  }, [])
  return () => next.current?.isConnected === true && !next.current.matches(':disabled')
}

function findPanel(cells: GridCells): HTMLElement | null | undefined {
  return cells.find(FIRST_CELL)?.closest<HTMLElement>('[role="tabpanel"]')
}
