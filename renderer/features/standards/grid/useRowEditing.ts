/*
 * Changes, removes and adds rows in an editor's draft and holds the handle of its grid. Each
 * change is a function of the latest draft, so quick changes build on each other and the draft's
 * other fields survive.
 */
import { useCallback, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type { SubjectTemplateEntry } from '../../../../shared/contracts/subjectTemplates.ts'
import type { TemplateGridHandle } from './TemplateGrid.tsx'
import { type TemplateRow, updateRow } from './templateRows.ts'

/** What both editors do with the rows of their draft. */
export function useRowEditing<Draft extends { rows: TemplateRow[] }>(
  setDraft: (change: (draft: Draft) => Draft) => void,
  createEditableRow: () => TemplateRow,
  standardType: StandardType,
) {
  const grid = useRef<TemplateGridHandle>(null)

  // Stable while its dependencies are, which spares the memoized lines a redraw.
  const changeRow = useCallback(
    (localId: string, changes: Partial<SubjectTemplateEntry>) =>
      setDraft((draft) => ({ ...draft, rows: updateRow(draft.rows, localId, changes, standardType) })),
    [setDraft, standardType],
  )
  const removeRow = useCallback(
    (localId: string) =>
      setDraft((draft) => ({ ...draft, rows: draft.rows.filter((row) => row.localId !== localId) })),
    [setDraft],
  )

  function addRow() {
    // Made outside the updater, which React may run twice: the id must be the one that `enter`
    // gets.
    const row = createEditableRow()
    // Without the flush the grid wouldn't know the row yet, and `enter` would find no line to
    // focus.
    flushSync(() => setDraft((draft) => ({ ...draft, rows: [...draft.rows, row] })))
    grid.current?.enter(row.localId)
  }

  return { grid, changeRow, removeRow, addRow }
}
