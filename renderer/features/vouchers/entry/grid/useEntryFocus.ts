import { useLayoutEffect, useRef } from 'react'
import type { GridCells } from './gridCells.ts'
import { type CellAddress, FIRST_CELL } from './rowEditing.ts'

/** Keeps the focus where the user is at work: the next key must land where it belongs. */
export function useEntryFocus(cells: GridCells, wanted: CellAddress | null, isSavingNew: boolean): void {
  // As soon as the cell stands, and with its text picked, as Tab does it.
  useLayoutEffect(() => {
    if (!wanted) return
    cells.lastFocusedCellRef.current = wanted
    void cells.typeAhead.typeInto(() => {
      const field = cells.find(wanted)
      field?.focus()
      field?.select()
    })
  }, [cells, wanted])

  useLayoutEffect(() => {
    if (isSavingNew) cells.typeAhead.open()
    else cells.typeAhead.close()
  }, [cells, isSavingNew])

  useDisabledFocus(cells)
}

/**
 * A field or button that is disabled under the user's hands would lose the focus to nothing. The page takes it, and
 * gives it back when the element can have it again. A fresh page gives it to the first summary.
 */
function useDisabledFocus(cells: GridCells): void {
  const lastFocused = useRef<HTMLElement | null>(null)
  const isWaiting = useRef(true)
  const isFocusUnderway = useFocusUnderway()

  useLayoutEffect(() => {
    const panel = findPanel(cells)
    const remember = ({ target }: FocusEvent) => {
      if (target === panel || !(target instanceof HTMLElement)) return
      lastFocused.current = target
      isWaiting.current = false
    }
    panel?.addEventListener('focusin', remember)
    return () => panel?.removeEventListener('focusin', remember)
  }, [cells])

  useLayoutEffect(() => {
    const focused = document.activeElement
    const panel = findPanel(cells)
    const isLost = focused === null || focused === document.body || focused.matches(':disabled')
    if (!isLost && !(isWaiting.current && focused === panel)) return
    if (isLost && isFocusUnderway()) return
    const place = lastFocused.current?.isConnected ? lastFocused.current : cells.find(FIRST_CELL)
    if (place && !place.matches(':disabled')) {
      place.focus({ preventScroll: true })
    } else if (isLost) {
      isWaiting.current = true
      panel?.focus({ preventScroll: true })
    }
  })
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
