import type { BookQuery } from '../../../shared/contracts/requests/book.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { isPeriod, PERIOD_FORMAT_MESSAGE } from '../../../shared/periods.ts'
import { getEffectiveLedgerStartPeriod } from '../accounts/openingRows.ts'
import type { EntryFilter } from './bookEntries.ts'

/** Some books refuse a date in Chinese and some in English. Scripts may read these texts, so they stay apart. */
const DATE_TEXTS = {
  chinese: { start: '开始日期', end: '结束日期', reversed: '开始日期不能晚于结束日期' },
  english: { start: 'startDate', end: 'endDate', reversed: 'startDate cannot be later than endDate' },
}

/** Dates only bound a comparison of texts, so the 31st ends every month. */
const DATE = /^\d{4}-(0[1-9]|1[0-2])-\d{2}$/

export function assertDateRange({ startDate, endDate }: BookQuery, language: keyof typeof DATE_TEXTS): void {
  const texts = DATE_TEXTS[language]
  if (!DATE.test(startDate)) throw new Error(`${texts.start}格式应为 YYYY-MM-DD`)
  if (!DATE.test(endDate)) throw new Error(`${texts.end}格式应为 YYYY-MM-DD`)
  if (startDate > endDate) throw new Error(texts.reversed)
}

export function getPeriodStartDate(period: string): string {
  if (!isPeriod(period)) throw new Error(PERIOD_FORMAT_MESSAGE)
  return `${period}-01`
}

/** The entries from the query's first day to its last. */
export function getRangeFilter({
  ledgerId,
  startDate,
  endDate,
  includeUnpostedVouchers,
}: BookQuery): EntryFilter {
  return {
    ledgerId,
    fromDate: startDate,
    toDate: endDate,
    unpostedFromDate: includeUnpostedVouchers ? '' : null,
  }
}

/** The entries from the beginning of the books to the query's last day. */
export function getWindowFilter(ledger: LedgerRow, query: BookQuery): EntryFilter {
  const firstPeriod = getEffectiveLedgerStartPeriod(ledger, query.startDate.slice(0, 7))
  return { ...getRangeFilter(query), fromDate: getPeriodStartDate(firstPeriod) }
}
