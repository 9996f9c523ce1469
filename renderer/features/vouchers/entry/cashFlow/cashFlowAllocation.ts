import { isOppositeDirection, type VoucherEntryGridRow } from '../grid/gridRow.ts'

/** A row that can take a cash-flow item, with its place in the grid. */
export interface CashFlowCandidate {
  row: VoucherEntryGridRow
  index: number
}

export interface CashFlowChoice {
  selected: boolean
  cashFlowItemId: number | null
}

/** The allocation while it is being edited, by row id. */
export type CashFlowDraft = Readonly<Record<string, CashFlowChoice | undefined>>

export function listCashFlowCandidates(rows: VoucherEntryGridRow[]): CashFlowCandidate[] {
  return rows
    .map((row, index) => ({ row, index }))
    .filter(({ row }) => row.isCashFlow && row.subjectCode !== '')
}

/** A cash row waits for its item, unless the voucher only moves money from one cash subject to another. */
export function shouldShowPendingCashFlowHint(
  rows: VoucherEntryGridRow[],
  rowIndex: number,
  row: VoucherEntryGridRow,
): boolean {
  if (!row.isCashFlow || row.cashFlowItemId !== null || row.subjectCode === '') return false
  const isCounterpart = (other: VoucherEntryGridRow, index: number) =>
    index !== rowIndex && other.subjectCode !== '' && isOppositeDirection(row, other)
  // Asked for each row at each key: in a long voucher of cash, few amounts may be read.
  return (
    rows.some((other, index) => !other.isCashFlow && isCounterpart(other, index)) || !rows.some(isCounterpart)
  )
}

export function draftCashFlow(candidates: CashFlowCandidate[]): CashFlowDraft {
  return Object.fromEntries(
    candidates.map(({ row: { id, cashFlowItemId } }) => [
      id,
      { selected: cashFlowItemId !== null, cashFlowItemId },
    ]),
  )
}

export function tickCashFlowRow(draft: CashFlowDraft, rowId: string, selected: boolean): CashFlowDraft {
  return { ...draft, [rowId]: { selected, cashFlowItemId: selected ? itemOf(draft, rowId) : null } }
}

/** The item comes as the text of its id; the empty text is none. */
export function chooseCashFlowItem(draft: CashFlowDraft, rowId: string, itemId: string): CashFlowDraft {
  return { ...draft, [rowId]: { selected: true, cashFlowItemId: itemId ? Number(itemId) : null } }
}

export function isAllocationChanged(candidates: CashFlowCandidate[], draft: CashFlowDraft): boolean {
  return candidates.some(({ row }) => {
    const isTicked = draft[row.id]?.selected ?? false
    return isTicked !== (row.cashFlowItemId !== null) || itemOf(draft, row.id) !== row.cashFlowItemId
  })
}

/** Null while a ticked row still lacks its item. */
export function allocateCashFlow(
  rows: VoucherEntryGridRow[],
  draft: CashFlowDraft,
): VoucherEntryGridRow[] | null {
  const lacksItem = ({ row }: CashFlowCandidate) => draft[row.id]?.selected && itemOf(draft, row.id) === null
  if (listCashFlowCandidates(rows).some(lacksItem)) return null
  return rows.map((row) => (draft[row.id] ? { ...row, cashFlowItemId: itemOf(draft, row.id) } : row))
}

function itemOf(draft: CashFlowDraft, rowId: string): number | null {
  return draft[rowId]?.cashFlowItemId ?? null
}
