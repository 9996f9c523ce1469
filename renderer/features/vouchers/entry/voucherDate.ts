import type { VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { bad } from '../../../ui/index.ts'
import type { EntryState, NewVoucherDateStrategy } from './entryState.ts'

export interface DateRange {
  /** "YYYY-MM-DD"; both ends belong to the range. */
  min: string
  max: string
}

export function isDateWithinRange(date: string, range: DateRange | null): boolean {
  return !range || (range.min <= date && date <= range.max)
}

/** The date of the voucher that stands last among those of the period, which need not be the latest date. */
export function getDefaultVoucherDateForNewVoucher(
  period: string,
  vouchersInDisplayOrder: Pick<VoucherSummaryRow, 'voucher_date'>[],
  strategy: NewVoucherDateStrategy = 'last_voucher_date',
): string {
  const last = strategy === 'period_start' ? undefined : vouchersInDisplayOrder.at(-1)
  return last?.voucher_date ?? `${period}-01`
}

export function buildClosedPeriodEditMessage(period: string): string {
  return `当前会计期间（${period}）已结账，本期凭证不能新增或编辑；未审核、未记账凭证仅可删除，如需继续编辑请先反结账。`
}

/** A date outside the period is refused and the voucher keeps its own. */
export function changeDate(
  { typedDates }: EntryState,
  date: string,
  range: DateRange | null,
): Partial<EntryState> {
  return range && !isDateWithinRange(date, range)
    ? { dateRefusal: bad(buildDateRefusal(range)), message: null }
    : {
        date,
        typedDates: { ...typedDates, [date.slice(0, 7)]: date },
        dateRefusal: null,
        message: null,
      }
}

export function buildDateRefusal({ min, max }: DateRange): string {
  return `凭证日期必须在当前会计期间内（${min} ~ ${max}）`
}
