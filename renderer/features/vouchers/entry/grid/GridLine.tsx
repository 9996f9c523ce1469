/*
 * Draws one row of the voucher as five controls: summary, subject with its picker button, debit
 * and credit. The line keeps no state: what it shows comes in through its props, and what the user
 * does goes out through the actions, which are told the row's index or its id. Entering a cell
 * first notes it as the last focused one and lets the row take its summary from above. The summary
 * and subject cells then add steps of their own.
 */
import { Plus } from 'lucide-react'
import { memo } from 'react'
import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import { CellField, classes } from '../../../../ui/index.ts'
import type { EntryActions } from '../entryActions.ts'
import { SubjectMatches } from '../subjects/SubjectMatches.tsx'
import type { SubjectHierarchy } from '../subjects/subjectChart.ts'
import { AmountField } from './AmountField.tsx'
import { hasOwnSummary, type VoucherEntryGridRow } from './gridRow.ts'
import { type AmountSide, CREDIT_COLUMN, DEBIT_COLUMN, SUBJECT_COLUMN, SUMMARY_COLUMN } from './rowEditing.ts'

export type CashFlowHint = 'allocated' | 'pending' | null

/**
 * The line is memoized, so these are compared by identity: an object built anew for each drawing,
 * such as another actions or hierarchy, would draw every line again.
 */
export interface GridLineProps {
  row: VoucherEntryGridRow
  /**
   * The row's place in the voucher, by which cells are addressed. What concerns the subject
   * matches and the dialog goes by row.id instead.
   */
  index: number
  cashFlowHint: CashFlowHint
  isEditable: boolean
  /** What the subject cell's text finds, while they show. */
  matches: SubjectRow[] | undefined
  hierarchy: SubjectHierarchy
  subjectPath: string | undefined
  actions: EntryActions
}

/** One line of the voucher. It is drawn again only when something of its own has changed. */
export const GridLine = memo(function GridLine({
  row,
  index,
  cashFlowHint,
  isEditable,
  matches,
  hierarchy,
  subjectPath,
  actions,
}: GridLineProps) {
  // What the cells have in common. It is spread before a cell's own props, so a handler given
  // after it replaces the one from here.
  const cell = (column: number) => ({
    ref: actions.setRef(index, column),
    disabled: !isEditable,
    onFocus: () => {
      // This is where findEditorCell later sends the user back to, for instance after a dialog.
      actions.lastFocusedCellRef.current = { rowIndex: index, column }
      actions.carrySummaryToRow(index)
    },
    onKeyDown: (event: React.KeyboardEvent) => actions.handleKeyDown(event, index, column),
  })
  // Kept under a name because the cell's own focus handler takes the place of this one and has to
  // call it.
  const summaryCell = cell(SUMMARY_COLUMN)
  const subjectCell = cell(SUBJECT_COLUMN)
  // Called as a function, not used as a component: a component defined in here would be a new type
  // at each drawing, and its field would lose focus and refs. The fault that updateAmount returns
  // goes back to AmountField, which decides whether the cell closes.
  const amountField = (side: AmountSide) => (
    <AmountField
      {...cell(side === 'debit' ? DEBIT_COLUMN : CREDIT_COLUMN)}
      aria-label={`voucher-row-${side}`}
      value={row[side]}
      onType={(text) => actions.updateAmount(index, side, text)}
    />
  )

  function enterSummary({ currentTarget: field }: React.FocusEvent<HTMLInputElement>) {
    summaryCell.onFocus()
    // By then the row has been drawn with what it takes from the row above.
    if (!hasOwnSummary(row)) queueMicrotask(() => field.select())
  }

  /** The mouse would put the cursor behind a summary that is to be typed over. */
  function pressSummary(event: React.MouseEvent<HTMLInputElement>) {
    // With "Rent" carried and still "Rent" in the cell, the summary isn't the row's own and the
    // press goes on below. In a field that already has the focus, the mouse places the cursor as
    // usual.
    if (hasOwnSummary(row) || document.activeElement === event.currentTarget) return
    // This also stops the browser from giving the focus, so the next line must do it; that runs
    // enterSummary, which selects the text.
    event.preventDefault()
    event.currentTarget.focus()
  }

  function enterSubject() {
    subjectCell.onFocus()
    actions.setActiveSubjectRowId(row.id)
    // Text left from before gets its matches again; blanks alone look up nothing.
    if (row.subjectInput.trim()) actions.updateSubjectOptions(row.id, row.subjectInput)
  }

  /** Once the row has its subject, it takes no summary any more. */
  function openSubjectDialog() {
    actions.carrySummaryToRow(index)
    actions.openManualSubjectDialog(row.id)
  }

  // The field is taken out of the event at once, since React clears currentTarget when the handler
  // has returned. If the field has the focus again after 100 ms, nothing is left.
  function leaveSubject({ currentTarget }: React.FocusEvent) {
    const hide = () => document.activeElement !== currentTarget && actions.leaveSubject(row.id)
    setTimeout(hide, 100)
  }

  // The span with code and name must come after the subject field, as peer styles reach later
  // siblings only. The picker cancels its mouse press so that the focus stays where it was.
  return (
    <div className="grid h-11 shrink-0 grid-cols-12 border-b border-line *:not-last:border-r *:not-last:border-line">
      <div className="col-span-3">
        <CellField
          {...summaryCell}
          onFocus={enterSummary}
          onMouseDown={pressSummary}
          aria-label="voucher-row-summary"
          placeholder="摘要"
          value={row.summary}
          onChange={(event) => actions.updateRow(index, 'summary', event.target.value)}
        />
      </div>
      <div className="relative col-span-5">
        <CellField
          {...subjectCell}
          aria-label="voucher-row-subject"
          placeholder="输入末级科目代码或名称"
          title={subjectPath}
          value={row.subjectInput}
          onChange={(event) => actions.handleSubjectInput(index, event.target.value)}
          onKeyDown={(event) => actions.handleSubjectInputKeyDown(event, index)}
          onFocus={enterSubject}
          onBlur={leaveSubject}
          className={classes(
            'peer pr-10',
            // Text that was left without a choice names no subject, whatever it reads.
            row.subjectCode ? 'not-focus:text-transparent' : row.subjectInput.trim() && 'not-focus:text-bad',
          )}
        />
        {row.subjectCode && (
          <span
            aria-hidden
            className="pointer-events-none absolute inset-0 truncate pr-10 pl-2.5 leading-11 peer-focus:hidden"
          >
            <span className="text-muted">{row.subjectCode}</span> {row.subjectName}
          </span>
        )}
        <button
          type="button"
          aria-label="voucher-row-subject-picker"
          title="手动选择科目"
          disabled={!isEditable}
          onMouseDown={(event) => event.preventDefault()}
          onClick={openSubjectDialog}
          className="absolute top-1.5 right-1 z-2 flex size-8 items-center justify-center rounded-control border border-transparent text-faint enabled:hover:text-ink focus-ring"
        >
          <Plus size={16} aria-hidden />
        </button>
        {matches && matches.length > 0 && (
          <SubjectMatches
            matches={matches}
            hierarchy={hierarchy}
            onChoose={(subject) => actions.selectSubject(index, subject, true)}
          />
        )}
      </div>
      <div className="col-span-2">{amountField('debit')}</div>
      <div className="relative col-span-2">
        {amountField('credit')}
        {cashFlowHint && (
          <span
            className={classes(
              // Below the line of the digits, which may fill the whole cell.
              'pointer-events-none absolute bottom-[3px] left-2.5 z-2 text-[11px] leading-[11px]',
              cashFlowHint === 'allocated' ? 'text-good' : 'text-bad',
            )}
          >
            {cashFlowHint === 'allocated' ? '已分配现金流' : '待分配现金流'}
          </span>
        )}
      </div>
    </div>
  )
})
