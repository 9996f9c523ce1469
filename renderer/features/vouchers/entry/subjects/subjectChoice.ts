import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import { describeCoded } from '../../../../state/subjects/describeCoded.ts'
import type { SubjectTreeRow } from '../../../../state/subjects/subjectTreeRows.ts'
import { bad } from '../../../../ui/index.ts'
import { type EntryState, SUBJECT_DIALOG_CLOSED } from '../entryState.ts'
import { isSavedVoucherChanged } from '../entryView.ts'
import { buildDraftSignature, type VoucherEntryGridRow } from '../grid/gridRow.ts'
import { changeRow, DEBIT_COLUMN, moveOn, SUBJECT_COLUMN } from '../grid/rowEditing.ts'
import type { SubjectChart } from './subjectChart.ts'
import { filterLeafVoucherSubjectsByKeyword } from './subjectSearch.ts'

type Changes = Partial<EntryState>

const NO_SUBJECT = { subjectCode: '', subjectName: '', isCashFlow: false, cashFlowItemId: null }

/** What is typed into a subject cell replaces the chosen subject and looks for another. */
export function typeSubject(state: EntryState, rowIndex: number, text: string): Changes {
  const row = state.rows[rowIndex]
  if (!row) return {}
  const { subjectCode, cashFlowItemId } = row
  const formerItem = subjectCode ? { subjectCode, cashFlowItemId } : row.formerItem
  return {
    rows: changeRow(state.rows, rowIndex, { subjectInput: text, ...NO_SUBJECT, formerItem }),
    activeSubjectRowId: row.id,
    ...searchSubject(state, row.id, text),
  }
}

export function searchSubject(state: EntryState, rowId: string, keyword: string): Changes {
  const matches = filterLeafVoucherSubjectsByKeyword(state.chart.searchableLeaves, keyword)
  return { subjectOptions: new Map(state.subjectOptions).set(rowId, matches) }
}

/** A new chart may bring the subject for which somebody has just typed the code, and changes the chosen ones. */
export function takeChart(state: EntryState, chart: SubjectChart): Changes {
  const rows = state.rows.map((row) => followChart(row, chart, state.isEditMode))
  const row = rows.find(({ id }) => id === state.activeSubjectRowId)
  return {
    chart,
    rows,
    // A saved voucher in which nobody has changed anything stays unchanged.
    ...(!isSavedVoucherChanged(state) && { baselineSignature: buildDraftSignature(state.date, rows) }),
    ...(row && searchSubject({ ...state, chart }, row.id, row.subjectInput)),
  }
}

/**
 * An entry is stored under its subject's code: whoever waited with it must see which subject that is now. Only a
 * stored entry keeps the code of one that is gone.
 */
function followChart(
  row: VoucherEntryGridRow,
  { subjectByCode }: SubjectChart,
  isEditMode: boolean,
): VoucherEntryGridRow {
  if (!row.subjectCode) return row
  const subject = subjectByCode.get(row.subjectCode)
  if (!subject) return isEditMode ? { ...row, subjectInput: '', ...NO_SUBJECT } : row
  const isCashFlow = subject.is_cash_flow === 1 || row.cashFlowItemId !== null
  if (subject.name === row.subjectName && isCashFlow === row.isCashFlow) return row
  return { ...row, subjectInput: describeCoded(subject), subjectName: subject.name, isCashFlow }
}

export function chooseSubject(
  state: EntryState,
  rowIndex: number,
  subject: SubjectRow,
  movesOn = false,
): Changes {
  const row = state.rows[rowIndex]
  if (!row) return {}
  const isCashFlow = subject.is_cash_flow === 1
  const { cashFlowItemId } = row.formerItem?.subjectCode === subject.code ? row.formerItem : row
  return {
    rows: changeRow(state.rows, rowIndex, {
      subjectInput: describeCoded(subject),
      subjectCode: subject.code,
      subjectName: subject.name,
      isCashFlow,
      cashFlowItemId: isCashFlow ? cashFlowItemId : null,
      formerItem: null,
    }),
    subjectOptions: new Map(state.subjectOptions).set(row.id, []),
    activeSubjectRowId: null,
    ...(movesOn && { focus: { rowIndex, column: DEBIT_COLUMN } }),
  }
}

/** Enter takes the best match; where there is none to take, it leads on to the amount. */
export function enterSubject(state: EntryState, rowIndex: number): Changes {
  const row = state.rows[rowIndex]
  const match = row && !row.subjectCode && findFirstLeafSubject(state, row.id)
  if (match) return chooseSubject(state, rowIndex, match, true)
  return moveOn(state.rows, { rowIndex, column: SUBJECT_COLUMN })
}

/** The chart may have changed since the matches were found. */
function findFirstLeafSubject({ subjectOptions, chart }: EntryState, rowId: string): SubjectRow | undefined {
  return subjectOptions.get(rowId)?.find(({ code }) => !chart.hierarchy.hasChildrenCodes.has(code))
}

/** The matches hide once the focus has left their cell. */
export function leaveSubject(state: EntryState, rowId: string): Changes {
  return state.activeSubjectRowId === rowId ? { activeSubjectRowId: null } : {}
}

export function openSubjectDialog(state: EntryState, rowId: string): Changes {
  if (state.chart.subjects.length === 0) {
    return { message: state.chart.failure ?? bad('当前账套暂无可选会计科目') }
  }
  return { ...SUBJECT_DIALOG_CLOSED, activeSubjectRowId: null, manualSubjectRowId: rowId }
}

export function toggleTreeNode(state: EntryState, code: string): Changes {
  const expanded = new Set(state.manualTreeExpandedCodes)
  if (!expanded.delete(code)) expanded.add(code)
  return { manualTreeExpandedCodes: expanded }
}

/** The row may have gone while the dialog was open. */
export function chooseSubjectInDialog(state: EntryState, subject: SubjectRow): Changes {
  const rowIndex = state.rows.findIndex(({ id }) => id === state.manualSubjectRowId)
  return { ...SUBJECT_DIALOG_CLOSED, ...chooseSubject(state, rowIndex, subject, true) }
}

/** The categories, and every subject below nodes that are all open. */
export function listVisibleTreeRows(
  chart: SubjectChart,
  expandedCodes: ReadonlySet<string>,
): SubjectTreeRow[] {
  const isVisible = (row: SubjectTreeRow): boolean => {
    if (row.logicalParent === null) return true
    const parent = chart.treeRowByCode.get(row.logicalParent)
    return expandedCodes.has(row.logicalParent) && (!parent || isVisible(parent))
  }
  return [...chart.treeRowByCode.values()].filter(isVisible)
}
