import type { BookQueryPresetParams } from '../../../state/workspace/tabParams.ts'
import { localDate } from '../../../ui/index.ts'

export interface BookDates {
  startDate: string
  endDate: string
}

/** Each book shows some of these. An empty code is no choice, or no bound. */
export interface BookFilters extends BookDates {
  subjectCode: string
  subjectCodeStart: string
  subjectCodeEnd: string
  auxiliaryItemId: number | null
  includeUnpostedVouchers: boolean
  includeZeroBalance: boolean
}

/** This year up to today. */
export function getYearToDate(today: Date): BookDates {
  return { startDate: `${today.getFullYear()}-01-01`, endDate: localDate(today) }
}

/** Without presets: this year up to today, and everything posted. */
export function readPresets(params: BookQueryPresetParams, now = new Date()): BookFilters {
  const { startDate, endDate } = getYearToDate(now)
  return {
    startDate: params.presetStartDate ?? startDate,
    endDate: params.presetEndDate ?? endDate,
    subjectCode: params.presetSubjectCode ?? '',
    subjectCodeStart: params.presetSubjectCodeStart ?? '',
    subjectCodeEnd: params.presetSubjectCodeEnd ?? '',
    auxiliaryItemId: params.presetAuxiliaryItemId ?? null,
    includeUnpostedVouchers: params.presetIncludeUnpostedVouchers ?? false,
    includeZeroBalance: params.presetIncludeZeroBalance ?? false,
  }
}

/** What a book hands on to the next: it asks for the same days and vouchers, at once. */
export function toQueryPresets(filters: BookFilters, opensFullScreen: boolean): BookQueryPresetParams {
  return {
    presetStartDate: filters.startDate,
    presetEndDate: filters.endDate,
    presetIncludeUnpostedVouchers: filters.includeUnpostedVouchers,
    presetOpenPreview: opensFullScreen,
    autoQuery: true,
    queryRequestKey: Date.now(),
  }
}

/** What brings a book of balances back as it stands in its full-screen view. */
export function toReturnPresets(filters: BookFilters): BookQueryPresetParams {
  return {
    ...toQueryPresets(filters, true),
    presetSubjectCodeStart: filters.subjectCodeStart,
    presetSubjectCodeEnd: filters.subjectCodeEnd,
    presetIncludeZeroBalance: filters.includeZeroBalance,
  }
}

/** Also a typed date that can't be read counts as none, and a day alone can't be read without one. */
export function findMissingDate({ startDate, endDate }: BookFilters): string | undefined {
  if (startDate && endDate) return undefined
  return `请填写完整的${startDate ? '结束' : '开始'}日期，如 2026-03-18`
}
