import { useState } from 'react'

/** The year of a period; without a period it is this year, where the user sits. */
export function toPeriodYear(period: string, today: string): number {
  return Number(period.slice(0, 4)) || Number(today.slice(0, 4))
}

/** The year on show: the given one until the user turns the page, and again as soon as the context changes. */
export function useShownYear(context: string, periodYear: number): [number, (year: number) => void] {
  const [shown, setShown] = useState({ context, year: periodYear })
  if (shown.context !== context) setShown({ context, year: periodYear })
  const year = shown.context === context ? shown.year : periodYear
  return [year, (next) => setShown({ context, year: next })]
}
