import { getStartPeriodForYear } from '../../../shared/periods.ts'

/**
 * The month whose opening balances belong to the year in which the user works: the start of the ledger, and January
 * of each later year. The empty text without a start.
 */
export function computeTargetPeriod(startPeriod: string, currentPeriod: string): string {
  if (!startPeriod || !/^\d{4}-\d{2}$/.test(currentPeriod)) return startPeriod
  return getStartPeriodForYear(startPeriod, Number(currentPeriod.slice(0, 4))) ?? startPeriod
}
