/*
 * Shows the ledger's name, the voucher's date and its label above the grid, and offers the cash
 * flow allocation. It keeps no voucher state: values come from the entry controller, and date
 * changes, key presses and the button go straight back to it.
 */
import { useId } from 'react'
import { Button, DateField, Toolbar } from '../../../ui/index.ts'
import type { VoucherEntryController } from './useVoucherEntryController.ts'

/**
 * Names just the controller members used here, so the parent can spread the whole controller while
 * the compiler still checks these.
 */
type HeaderProps = Pick<
  VoucherEntryController,
  | 'canEditFields'
  | 'cashFlowCandidateRows'
  | 'currentLedger'
  | 'date'
  | 'handleDateChange'
  | 'handleDateInputKeyDown'
  | 'loadingVoucher'
  | 'openCashFlowDialog'
  | 'periodDateRange'
  | 'voucherLabel'
>

/** Whose voucher it is, its date, and its word and number. */
export function VoucherEntryHeader(props: HeaderProps) {
  // Ties the label to the date field with an id of its own, so several entry screens in one
  // document do not clash.
  const dateId = useId()
  // The date is limited to the period's range once that is known. The allocation button needs at
  // least one candidate row; its shortcut is bound on the page and does not pass through the
  // button's disabled state.
  return (
    <Toolbar className="gap-x-6 text-muted">
      <span>
        单位：<span className="text-ink">{props.currentLedger?.name}</span>
      </span>
      <span className="flex items-center gap-2">
        <label htmlFor={dateId}>日期：</label>
        <DateField
          strict
          id={dateId}
          value={props.date}
          min={props.periodDateRange?.min}
          max={props.periodDateRange?.max}
          disabled={!props.canEditFields}
          onValueChange={props.handleDateChange}
          onKeyDown={props.handleDateInputKeyDown}
        />
      </span>
      <Button
        title="现金流量分配（Ctrl+L）"
        aria-keyshortcuts="Control+L"
        disabled={props.loadingVoucher || props.cashFlowCandidateRows.length === 0}
        onClick={props.openCashFlowDialog}
      >
        现金流量分配
      </Button>
      <span className="ml-auto">
        字号：<span className="text-[16px] font-semibold text-ink">{props.voucherLabel}</span>
      </span>
    </Toolbar>
  )
}
