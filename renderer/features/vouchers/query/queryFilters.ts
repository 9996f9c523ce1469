import { localDate } from '../../../ui/index.ts'
import { toPositiveInt } from '../entry/editRequest.ts'

export interface QueryFilters {
  /** "YYYY-MM-DD"; both ends count, and the empty text is no bound. */
  dateFrom: string
  dateTo: string
  /** Part of the summary of any entry. */
  keyword: string
  /** Set by the tab alone. */
  voucherId: number | null
}

/** What the tab can open with. */
export interface VoucherQueryTabParams {
  presetDateFrom?: string
  presetDateTo?: string
  presetKeyword?: string
  presetVoucherId?: number
  /** Queries at once. */
  autoQuery?: boolean
  /** A new value applies the presets again. */
  queryRequestKey?: number
}

type DateRange = Pick<QueryFilters, 'dateFrom' | 'dateTo'>

export function getMonthToDate(now: Date): DateRange {
  const today = localDate(now)
  return { dateFrom: `${today.slice(0, 8)}01`, dateTo: today }
}

/** 本年 */
export function getWholeYear(now: Date): DateRange {
  return { dateFrom: `${now.getFullYear()}-01-01`, dateTo: `${now.getFullYear()}-12-31` }
}

export function readPresets(params: VoucherQueryTabParams, range: DateRange): QueryFilters {
  return {
    dateFrom: params.presetDateFrom ?? range.dateFrom,
    dateTo: params.presetDateTo ?? range.dateTo,
    keyword: params.presetKeyword ?? '',
    voucherId: toPositiveInt(params.presetVoucherId),
  }
}
