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
    const place = lastFocused.current?.isConnected ? lastFocused.current : cells.find(FIRST_CELL)
    if (place && !place.matches(':disabled')) {
      place.focus({ preventScroll: true })
    } else if (isLost) {
      isWaiting.current = true
      panel?.focus({ preventScroll: true })
    }
  })
}

function findPanel(cells: GridCells): HTMLElement | null | undefined {
  return cells.find(FIRST_CELL)?.closest<HTMLElement>('[role="tabpanel"]')
}
