/*
 * Lays out the voucher as one scrolling sheet: a head, a line for each row and the totals, with a
 * type-ahead field for the next voucher's summary laid over the top. It holds no state; rows and
 * totals come from the controller, and the actions are handed on to the lines. Each line also gets
 * its cash-flow hint, worked out here.
 */
import { CellField } from '../../../../ui/index.ts'
import { shouldShowPendingCashFlowHint } from '../cashFlow/cashFlowAllocation.ts'
import type { VoucherEntryController } from '../useVoucherEntryController.ts'
import { type CashFlowHint, GridLine } from './GridLine.tsx'
import type { VoucherEntryGridRow } from './gridRow.ts'

type GridProps = Pick<
  VoucherEntryController,
  | 'actions'
  | 'activeSubjectRowId'
  | 'canEditFields'
  | 'rows'
  | 'subjectHierarchy'
  | 'subjectOptions'
  | 'subjectPathByCode'
  | 'totalCredit'
  | 'totalDebit'
>

/** The lines of the voucher, ruled like a paper one. */
export function VoucherEntryGrid(props: GridProps) {
  const { rows, activeSubjectRowId, canEditFields, subjectOptions, subjectPathByCode } = props
  // The scroll padding equals the sticky bars, 34px for the head and 40px for the totals, so a
  // focused cell isn't scrolled beneath them; change both together. The type-ahead field needs its
  // blank placeholder, by which CSS tells that it is empty and hides it. Lines are keyed by
  // row.id, so a row keeps its fields when its index changes.
  return (
    <div
      data-voucher-grid
      className="min-h-0 flex-1 scroll-pt-[34px] scroll-pb-10 overflow-y-auto rounded-panel border border-edge bg-sheet"
    >
      <div className="relative flex min-h-full flex-col">
        <CellField
          ref={props.actions.setTypeAheadRef}
          aria-label="下一张凭证的摘要"
          tabIndex={-1}
          placeholder=" "
          className="pointer-events-none absolute! top-[34px] h-11! w-1/4! opacity-0 not-placeholder-shown:opacity-100"
        />
        <div className="sticky top-0 z-10 grid h-[34px] shrink-0 grid-cols-12 border-b border-edge bg-ground font-semibold text-muted *:flex *:items-center *:justify-center *:not-last:border-r *:not-last:border-line">
          <span className="col-span-3">摘要</span>
          <span className="col-span-5">会计科目</span>
          <span className="col-span-2">借方金额</span>
          <span className="col-span-2">贷方金额</span>
        </div>
        {rows.map((row, index) => (
          <GridLine
            key={row.id}
            row={row}
            index={index}
            cashFlowHint={readCashFlowHint(rows, index, row)}
            isEditable={canEditFields}
            matches={row.id === activeSubjectRowId ? subjectOptions.get(row.id) : undefined}
            hierarchy={props.subjectHierarchy}
            subjectPath={subjectPathByCode.get(row.subjectCode)}
            actions={props.actions}
          />
        ))}
        <div className="sticky bottom-0 z-10 mt-auto grid h-10 shrink-0 grid-cols-12 border-t border-edge bg-ground *:flex *:items-center *:justify-end *:px-2.5 *:not-last:border-r *:not-last:border-line">
          <span className="col-span-8 text-muted">合计：</span>
          <span className="col-span-2 font-semibold">{props.totalDebit}</span>
          <span className="col-span-2 font-semibold">{props.totalCredit}</span>
        </div>
      </div>
    </div>
  )
}

function readCashFlowHint(
  rows: VoucherEntryGridRow[],
  index: number,
  row: VoucherEntryGridRow,
): CashFlowHint {
  // Asked first, so an allocated row is never pending. An item alone is not enough: with
  // cashFlowItemId 7 but isCashFlow false, the next line decides.
  if (row.isCashFlow && row.cashFlowItemId !== null) return 'allocated'
  return shouldShowPendingCashFlowHint(rows, index, row) ? 'pending' : null
}
