import { type CellAddress, FIRST_CELL } from './rowEditing.ts'
import { createTypeAhead } from './typeAhead.ts'

/** The fields of the grid, by row and column, for whoever moves the focus. */
export function createGridCells() {
  const fields = new Map<string, HTMLInputElement>()
  const registrations = new Map<string, (field: HTMLInputElement | null) => void>()
  const lastFocusedCellRef: { current: CellAddress | null } = { current: null }

  /** The same function for the same cell each time, so that a row that is drawn again keeps its registration. */
  function setRef(rowIndex: number, column: number) {
    const place = `${rowIndex}.${column}`
    const known = registrations.get(place)
    if (known) return known
    const register = (field: HTMLInputElement | null) => {
      if (field) fields.set(place, field)
      else fields.delete(place)
    }
    registrations.set(place, register)
    return register
  }

  function find({ rowIndex, column }: CellAddress) {
    return fields.get(`${rowIndex}.${column}`)
  }

  /** Where the user goes on: in the cell that had the focus last, or first where this voucher has no such row. */
  function findEditorCell(): CellAddress {
    const last = lastFocusedCellRef.current
    return last && find(last) ? last : FIRST_CELL
  }

  /** The field of that cell, for whoever comes back from a dialog; none while the voucher is closed. */
  function findEditorField(): HTMLInputElement | null {
    const field = find(findEditorCell())
    return field && !field.disabled ? field : null
  }

  return { setRef, lastFocusedCellRef, find, findEditorCell, findEditorField, typeAhead: createTypeAhead() }
}

export type GridCells = ReturnType<typeof createGridCells>
