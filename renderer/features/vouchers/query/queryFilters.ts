import { localDate } from '../../../ui/index.ts'
import { toPositiveInt } from '../entry/editRequest.ts'

export interface QueryFilters {
  /** "YYYY-MM-DD"; both ends count, and the empty text is no bound. */
  dateFrom: string
  dateTo: string
  /** Part of the summary of any entry. */
  keyword: string
  /** No field sets this: only the parameters of the tab do. */
  voucherId: number | null
}

/** What the tab can open with. */
export interface VoucherQueryTabParams {
  presetDateFrom?: string
  presetDateTo?: string
  presetKeyword?: string
  presetVoucherId?: number
  /** The page runs its query as soon as it opens. */
  autoQuery?: boolean
  /** A new value applies the presets again. */
  queryRequestKey?: number
}

type DateRange = Pick<QueryFilters, 'dateFrom' | 'dateTo'>

export function getMonthToDate(now: Date): DateRange {
  const today = localDate(now)
  return { dateFrom: `${today.slice(0, 8)}01`, dateTo: today }
}

/** The range that the button 本年 sets. */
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
