import { getStartPeriodForYear } from '../../../shared/periods.ts'

/**
 * The month whose opening balances belong to the year in which the user works: the start of the ledger, and January
 * of each later year. The empty text without a start.
 */
export function computeTargetPeriod(startPeriod: string, currentPeriod: string): string {
  if (!startPeriod || !/^\d{4}-\d{2}$/.test(currentPeriod)) return startPeriod
  return getStartPeriodForYear(startPeriod, Number(currentPeriod.slice(0, 4))) ?? startPeriod
}

/** Whether another working month opens another sheet. One before the ledger's start moves the start, too. */
export function leavesTargetPeriod(startPeriod: string, targetPeriod: string, nextPeriod: string): boolean {
  const movesStart = nextPeriod !== '' && nextPeriod < startPeriod
  return movesStart || computeTargetPeriod(startPeriod, nextPeriod) !== targetPeriod
}
