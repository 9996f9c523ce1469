import { nextIndex } from '../../ui/index.ts'
import type { AmountSide, OpeningRow } from './openingSheet.ts'

export interface AmountCell {
  /** The index counts only the rows that are shown. */
  index: number
  side: AmountSide
}

export interface CellKey {
  key: string
  shiftKey: boolean
  /** Whether Ctrl, Alt or the command key is held down. */
  isCommand: boolean
  /** Whether the text ends at the cursor, towards either side. Picked as a whole, it does so on both. */
  isAtStart: boolean
  isAtEnd: boolean
}

/** Where a key leads from a cell: "end" is past the last line. Nothing for a key that belongs to the text. */
export function findNextCell(
  { key, shiftKey, isCommand, isAtStart, isAtEnd }: CellKey,
  from: AmountCell,
  rows: readonly OpeningRow[],
  page: number,
): AmountCell | 'end' | undefined {
  if (isCommand) return undefined
  if (key === 'Enter') {
    const index = from.index + (shiftKey ? -1 : 1)
    if (index === rows.length) return 'end'
    const row = rows[index]
    return row && { index, side: getOwnSide(row) }
  }
  if (shiftKey) return undefined
  if (key === 'ArrowLeft') return isAtStart && from.side === 'credit' ? { ...from, side: 'debit' } : undefined
  if (key === 'ArrowRight') return isAtEnd && from.side === 'debit' ? { ...from, side: 'credit' } : undefined
  if (key === 'Home' || key === 'End') return undefined
  const index = nextIndex(key, { index: from.index, count: rows.length, page })
  return index === undefined ? undefined : { ...from, index }
}

/** Where the subject's amount stands, or will most likely stand: Enter goes down a trial balance along these. */
export function getOwnSide({ debit, credit, balanceDirection }: OpeningRow): AmountSide {
  if (debit.trim()) return 'debit'
  if (credit.trim()) return 'credit'
  return balanceDirection === 1 ? 'debit' : 'credit'
}
