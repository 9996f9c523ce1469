import type { SubjectBalanceRow } from '../../../../shared/contracts/requests/book.ts'
import { parsePeriod, toPeriod } from '../../../../shared/periods.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { isYearEnd } from './closeTexts.ts'

/**
 * The January whose opening balances a close would replace: it opens otherwise than this December ends, and only typed
 * amounts do. Null for every other close.
 */
export async function findTypedJanuary(ledgerId: number, period: string): Promise<string | null> {
  if (!isYearEnd(period)) return null
  const january = toPeriod(parsePeriod(period).year + 1, 1)
  const read = (day: string) => bridge.api.book.subjectBalances({ ledgerId, startDate: day, endDate: day })
  const [ended, opened] = await Promise.all([read(`${period}-31`), read(`${january}-01`)])
  return listBalances(ended, 'ending') === listBalances(opened, 'opening') ? null : january
}

function listBalances(rows: readonly SubjectBalanceRow[], part: 'opening' | 'ending'): string {
  const balances = rows.map((row) => ({
    code: row.subject_code,
    cents: row[`${part}_debit_amount`] - row[`${part}_credit_amount`],
  }))
  return JSON.stringify(balances.filter(({ cents }) => cents !== 0))
}
