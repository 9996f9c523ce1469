import { useLayoutEffect, useRef } from 'react'
import type { GridCells } from './gridCells.ts'
import { type CellAddress, FIRST_CELL } from './rowEditing.ts'

/**
 * Moves the focus where the state wants it, as soon as the cell stands: the next key already lands there. Fields
 * and buttons that are disabled while the screen is busy lose the focus; afterwards it goes back to where it was.
 */
export function useGridFocus(cells: GridCells, wanted: CellAddress | null, isBusy: boolean): void {
  const focusedBefore = useRef<Element | null>(null)

  // A page that opens while nobody works elsewhere takes the first summary at once.
  useLayoutEffect(() => {
    if (isFocusLost() || document.activeElement?.matches('[role="tabpanel"]')) cells.find(FIRST_CELL)?.focus()
  }, [cells])

  useLayoutEffect(() => {
    if (isBusy) {
      focusedBefore.current = document.activeElement
    } else if (isFocusLost() && focusedBefore.current instanceof HTMLElement) {
      focusedBefore.current.focus()
      if (isFocusLost()) focusedBefore.current.closest<HTMLElement>('[role="tabpanel"]')?.focus()
    }
  }, [isBusy])

  useLayoutEffect(() => {
    const field = wanted && cells.find(wanted)
    field?.focus()
    field?.select()
  }, [cells, wanted])
}

function isFocusLost(): boolean {
  const focused = document.activeElement
  return focused === null || focused === document.body || focused.matches(':disabled')
}
