import { getStandardSubjects } from '../../../main/database/seed/index.ts'
import type { StandardSubjectDefinition } from '../../../main/database/seed/standardSubject.ts'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import { toPeriod } from '../../../shared/periods.ts'
import { type BookedEntry, openStatementBooks } from './statementBooks.ts'

export type RandomBooks = Awaited<ReturnType<typeof keepRandomBooks>>

/** A whole number from 0 to below the limit. */
type Draw = (limit: number) => number

/** Booked freely, these would move the profit without the equity, or the other way round. */
const LEFT_ALONE = { enterprise: ['5301', '6901'], npo: ['3101', '3102'] }

/** An asset and a liability that no voucher names, so that a January stays balanced whatever is typed for both. */
const TYPED_ONLY = { enterprise: ['1405', '2202'], npo: ['1201', '2202'] } as const

/**
 * Books over two year ends, from any month of 2024, with vouchers in whole yuan. Some are posted late or never, some
 * months are carried forward and closed. Behind a December that was left open, two opening rows may be typed.
 * `neverClosed` holds the same vouchers and typed rows without any month end.
 */
export async function keepRandomBooks(standard: StandardType, seed: number) {
  const draw = createDraw(seed)
  const months = Array.from({ length: 27 }, (_, index) =>
    toPeriod(2024 + Math.floor(index / 12), (index % 12) + 1),
  ).slice(draw(12))
  const ledger = { standard, startPeriod: months[0]! }
  const [books, neverClosed] = [await openStatementBooks(ledger), await openStatementBooks(ledger)]
  const subjects = chooseSubjects(standard, draw)
  const opening = drawEntries(subjects, draw).map(([code, yuan]) => [code, yuan])
  for (const each of [books, neverClosed])
    await each.saveOpening(ledger.startPeriod, Object.fromEntries(opening))

  const vouchers: { month: string; entries: BookedEntry[]; ids: [number, number]; isPosted: boolean }[] = []
  const typedOpenings = new Map<string, Record<string, number>>()
  let followsOpenMonth = false
  for (const month of months) {
    for (const each of [books, neverClosed]) await each.enter(month)
    if (month.endsWith('-01') && followsOpenMonth && draw(4) > 0) {
      const typed = drawTypedOpening(standard, draw)
      for (const each of [books, neverClosed]) await each.saveOpening(month, typed)
      typedOpenings.set(month, typed)
    }
    for (let count = draw(5); count > 0; count--) {
      const entries = standard === 'npo' && draw(8) === 0 ? drawTransfer(draw) : drawEntries(subjects, draw)
      const ids: [number, number] = [await books.draft(...entries), await neverClosed.draft(...entries)]
      vouchers.push({ month, entries, ids, isPosted: false })
    }
    for (const voucher of vouchers.filter(({ isPosted }) => !isPosted)) {
      if (draw(10) >= (voucher.month === month ? 7 : 1)) continue
      await books.postDraft(voucher.ids[0])
      await neverClosed.postDraft(voucher.ids[1])
      voucher.isPosted = true
    }
    followsOpenMonth = true
    if (draw(4) === 0) continue
    await books.carryForward(month)
    followsOpenMonth = draw(4) === 0
    if (!followsOpenMonth) await books.close(month)
  }

  return {
    books,
    neverClosed,
    months,
    /** What was typed into each later January, in yuan by subject code. */
    typedOpenings,
    /** Debit less credit in yuan of what was booked in "2025-01..2025-06" on some subjects. */
    sumBooked(
      range: string,
      unposted: boolean,
      isTaken: (subject: StandardSubjectDefinition) => boolean,
    ): number {
      const [start = '', end = ''] = range.split('..')
      const codes = subjects.filter(isTaken).map(({ code }) => code)
      return vouchers
        .filter(({ month, isPosted }) => start <= month && month <= end && (isPosted || unposted))
        .flatMap(({ entries }) => entries)
        .reduce((sum, [code, yuan]) => (codes.includes(code) ? sum + yuan : sum), 0)
    },
  }
}

/** Few enough that each is booked again and again: the cash, and some of every category. */
function chooseSubjects(standard: StandardType, draw: Draw): StandardSubjectDefinition[] {
  const chart = getStandardSubjects(standard)
  const unbooked = [...LEFT_ALONE[standard], ...TYPED_ONLY[standard]]
  const leaves = chart.filter(
    ({ code }) => !unbooked.includes(code) && !chart.some(({ parent_code }) => parent_code === code),
  )
  const groups = Map.groupBy(leaves, ({ category, is_cash_flow }) => (is_cash_flow ? 'cash' : category))
  return [...groups].flatMap(([name, group]) =>
    name === 'cash' ? group : pickSome(group, name === 'profit_loss' ? 5 : 2, draw),
  )
}

/** Cash stands on either side under any item, so refunds and mixed vouchers come about by themselves. */
function drawEntries(subjects: readonly StandardSubjectDefinition[], draw: Draw): BookedEntry[] {
  const chosen = pickSome(subjects, 2 + draw(4), draw)
  const amounts = chosen.slice(1).map(() => (1 + draw(5000)) * (draw(2) ? 1 : -1))
  amounts.unshift(-amounts.reduce((sum, yuan) => sum + yuan))
  if (amounts[0] === 0) return drawEntries(subjects, draw)
  return chosen.map(({ code, is_cash_flow }, index) => {
    const yuan = amounts[index]!
    const isFlow = is_cash_flow && chosen.some((other, at) => !other.is_cash_flow && amounts[at]! * yuan < 0)
    return [code, yuan, isFlow ? `CF${String(1 + draw(20)).padStart(2, '0')}` : undefined]
  })
}

function drawTypedOpening(standard: StandardType, draw: Draw): Record<string, number> {
  const [asset, liability] = TYPED_ONLY[standard]
  const yuan = 1 + draw(5000)
  return { [asset]: yuan, [liability]: -yuan }
}

function drawTransfer(draw: Draw): BookedEntry[] {
  const yuan = (1 + draw(5000)) * (draw(2) ? 1 : -1)
  return [
    ['3101', yuan],
    ['3102', -yuan],
  ]
}

function pickSome<Item>(items: readonly Item[], count: number, draw: Draw): Item[] {
  const rest = [...items]
  return Array.from({ length: count }).flatMap(() => rest.splice(draw(rest.length), 1))
}

function createDraw(seed: number): Draw {
  let state = Math.imul(seed, 0x9e3779b9)
  return (limit) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}
