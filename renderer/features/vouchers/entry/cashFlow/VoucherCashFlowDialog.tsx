/*
 * Draws a dialog with a table in which each cash row of the voucher can be ticked and given a
 * cash-flow item. It keeps no state: candidates, draft and items come in as props, and ticks and
 * choices go back to the controller as a row id with the new value. The draft stays apart from the
 * voucher rows until the confirm button calls applyCashFlowAllocation; closing applies nothing.
 * When canEditFields is false the same table serves for viewing, with its controls disabled and no
 * confirm button.
 */
import type { CashFlowItemRow } from '../../../../../shared/contracts/requests/cashFlow.ts'
import { describeCoded } from '../../../../state/subjects/describeCoded.ts'
import {
  Button,
  Checkbox,
  DialogPanel,
  dropSecondClick,
  MessageLine,
  Root,
  Select,
} from '../../../../ui/index.ts'
import type { VoucherEntryController } from '../useVoucherEntryController.ts'
import type { CashFlowCandidate, CashFlowChoice } from './cashFlowAllocation.ts'

type DialogProps = Pick<
  VoucherEntryController,
  | 'applyCashFlowAllocation'
  | 'canEditFields'
  | 'cashFlowCandidateRows'
  | 'cashFlowDialogOpen'
  | 'cashFlowDraft'
  | 'cashFlowItems'
  | 'changeCashFlowDraftItem'
  | 'closeCashFlowDialog'
  | 'findEditorField'
  | 'message'
  | 'toggleCashFlowRow'
>

/**
 * The fixed and minimum widths add up to 1052px, which fits the inner box of at least 1180px. When
 * the panel is narrower than that box, the bordered box around it scrolls sideways.
 */
const CASH_FLOW_DIALOG_GRID_TEMPLATE =
  '72px 72px minmax(170px, 1.2fr) minmax(210px, 1.35fr) minmax(108px, 0.7fr) minmax(420px, 2.75fr)'
/**
 * The heading and each line are separate grids, so their columns stand under each other only while
 * they share this one style.
 */
const LINE = { display: 'grid', gridTemplateColumns: CASH_FLOW_DIALOG_GRID_TEMPLATE, alignItems: 'center' }

/** Gives the cash entries of the voucher their items, all at once. No key closes it: it may hold half an hour's work. */
export function VoucherCashFlowDialog(props: DialogProps) {
  const { canEditFields, cashFlowDraft, cashFlowItems } = props
  const close = props.closeCashFlowDialog
  // The open state belongs to the controller, so a wish to close that isn't passed on changes
  // nothing. Only a press outside is passed on here; the buttons call close themselves.
  return (
    <Root
      open={props.cashFlowDialogOpen}
      onOpenChange={(_, { reason }) => reason === 'outside-press' && close()}
    >
      <DialogPanel
        title={canEditFields ? '现金流量分配' : '现金流量分配查看'}
        description="内容过宽时可左右滚动查看"
        actions={<Button onClick={close}>关闭</Button>}
        finalFocus={props.findEditorField}
        className="max-h-[80vh]! w-[1232px]!"
        footer={
          <>
            <Button onClick={close}>{canEditFields ? '取消' : '关闭'}</Button>
            {canEditFields && (
              <Button kind="primary" onClick={props.applyCashFlowAllocation}>
                确认分配
              </Button>
            )}
          </>
        }
      >
        <div data-allocation className="min-h-0 overflow-auto rounded-panel border border-edge">
          <div className="min-w-[1180px]">
            <div
              style={LINE}
              className="sticky top-0 z-10 h-8 border-b border-edge bg-ground font-semibold text-muted *:px-2.5"
            >
              <span className="text-center">选择</span>
              <span className="text-center">行号</span>
              <span>摘要</span>
              <span>会计科目</span>
              <span className="text-right">金额</span>
              <span>现金流量项目</span>
            </div>
            {props.cashFlowCandidateRows.map((candidate) => (
              <CandidateLine
                key={candidate.row.id}
                candidate={candidate}
                choice={cashFlowDraft[candidate.row.id] ?? { selected: false, cashFlowItemId: null }}
                items={cashFlowItems}
                isEditable={canEditFields}
                onTick={props.toggleCashFlowRow}
                onChoose={props.changeCashFlowDraftItem}
              />
            ))}
          </div>
        </div>
        {props.message?.tone === 'bad' && <MessageLine message={props.message} />}
      </DialogPanel>
    </Root>
  )
}

interface CandidateLineProps {
  candidate: CashFlowCandidate
  choice: CashFlowChoice
  items: CashFlowItemRow[]
  isEditable: boolean
  /**
   * Unticking also empties the item in the draft, so a row ticked again starts without one.
   */
  onTick: (rowId: string, selected: boolean) => void
  onChoose: (rowId: string, itemId: string) => void
}

function CandidateLine({ candidate, choice, items, isEditable, onTick, onChoose }: CandidateLineProps) {
  // The index is the place in the whole grid, not among the candidates: cash rows at 0 and 2 are
  // numbered 1 and 3.
  const { row, index } = candidate
  // The select works with texts, so ids are turned into strings and the empty text stands for no
  // item. chooseCashFlowItem turns them back: '9' becomes 9 and '' becomes null.
  const options = [
    { value: '', label: '选择现金流量项目' },
    ...items.map((item) => ({ value: String(item.id), label: describeCoded(item) })),
  ]
  function choose(itemId: string) {
    // An item may be chosen with a double click. The second click must not reach what lies under
    // the list once the first has closed it.
    dropSecondClick()
    onChoose(row.id, itemId)
  }
  // The side is read from the debit text alone: a debit of '100' shows 借 and 100, while a row with
  // no amount shows 贷 and 0.00. A ticked row without an item is marked invalid, since
  // allocateCashFlow refuses the whole draft for it.
  return (
    <div style={LINE} className="min-h-11 border-b border-line last:border-b-0 *:px-2.5">
      <span className="flex justify-center">
        <Checkbox
          aria-label="cashflow-allocation-row-toggle"
          checked={choice.selected}
          disabled={!isEditable}
          onCheckedChange={(selected) => onTick(row.id, selected)}
        />
      </span>
      <span className="text-center">{index + 1}</span>
      <span className="truncate">{row.summary || '-'}</span>
      <span className="truncate">{describeCoded({ code: row.subjectCode, name: row.subjectName })}</span>
      <span className="text-right whitespace-pre">
        {row.debit ? '借' : '贷'}
        <span className="inline-block w-[2ch]" />
        {row.debit || row.credit || '0.00'}
      </span>
      <span>
        <Select
          aria-label="cashflow-allocation-item-select"
          value={choice.cashFlowItemId === null ? '' : String(choice.cashFlowItemId)}
          options={options}
          disabled={!isEditable || !choice.selected}
          invalid={isEditable && choice.selected && choice.cashFlowItemId === null}
          onValueChange={choose}
          className="w-full"
        />
      </span>
    </div>
  )
}
