/*
 * Keeps random books for each standard and seed and checks relations that must hold whatever was
 * posted, instead of fixed figures. The first test compares the statements with each other, with
 * sums of the vouchers and with books that were never closed. The second compares every December
 * tested with the January after it. The two pairing functions give the first test its named pairs
 * of equal values, so a failure tells which relation broke and for which months.
 */
import { expect, test } from 'vitest'
import { STANDARD_TYPES, type StandardType } from '../../../../shared/accountingStandards.ts'
import { keepRandomBooks, type RandomBooks } from '../../../../test/support/features/randomBooks.ts'
import { readFigures, readTotals } from '../../../../test/support/features/statementBooks.ts'

// A failure names its seed. STATEMENT_SEEDS=200 tries more books.
const SEEDS = Array.from({ length: Number(process.env.STATEMENT_SEEDS ?? 6) }, (_, index) => index + 1)

/**
 * pairEnterpriseFigures takes its statements apart in the order of the enterprise list, so the two
 * must change together.
 */
const REPORT_TYPES = {
  enterprise: ['balance_sheet', 'income_statement', 'cashflow_statement', 'equity_statement'],
  npo: ['balance_sheet', 'activity_statement', 'cashflow_statement'],
} as const

const HISTORIES = STANDARD_TYPES.flatMap((standard) =>
  SEEDS.map((seed): [StandardType, number] => [standard, seed]),
)

test.each(HISTORIES)(
  'random %s books of the seed %i: the statements agree from January to any month',
  async (standard, seed) => {
    const random = await keepRandomBooks(standard, seed)
    for (const month of random.months) {
      // Starting in January makes the flows cover the same months as the step from the sheet's
      // opening column to its closing one.
      const range = `${month.slice(0, 4)}-01..${month}`
      for (const unposted of [false, true]) {
        const pairs = (standard === 'npo' ? pairNpoFigures : pairEnterpriseFigures)(random, range, unposted)
        for (const [name, [one, other]] of Object.entries(pairs)) {
          expect(one, `${name}, ${range}, unposted: ${unposted}`).toEqual(other)
        }
      }
      for (const type of REPORT_TYPES[standard]) {
        // Closing moves the results into equity, and no figure of a statement may show whether
        // that was done.
        const [closed, neverClosed] = [random.books, random.neverClosed].map((books) =>
          readFigures(books.build(type, range)),
        )
        expect(closed, `${type} with and without closing, ${range}`).toEqual(neverClosed)
      }
    }
  },
)

test.each(HISTORIES)(
  'random %s books of the seed %i: no balance changes over New Year but those that were typed',
  async (standard, seed) => {
    const { books, typedOpenings } = await keepRandomBooks(standard, seed)
    // The columns stand in opposite order: the sheet of an npo shows the opening first, that of an
    // enterprise the closing.
    const [opening, closing] = standard === 'npo' ? [0, 1] : [1, 0]
    // A row may be listed for the sake of its other column alone, so zeros are dropped before two
    // sheets are compared.
    const readColumn = (month: string, column: number) =>
      Object.entries(readFigures(books.build('balance_sheet', month)))
        .map(([label, yuan]) => [label, yuan[column]])
        .filter(([, yuan]) => yuan !== 0)
    for (const year of [2024, 2025]) {
      const [december, january] = [`${year}-12`, `${year + 1}-01`]
      const typed = typedOpenings.get(january)
      // Openings that were typed replace the balances carried over for the same subjects, so they
      // are spread last.
      expect(await books.readBalances('opening', `${january}-01`), `the books, ${january}`).toEqual({
        ...(await books.readBalances('ending', `${december}-31`)),
        ...typed,
      })
      // Typed openings may rightly part the January sheet from December's, so then only the books
      // are compared.
      if (typed) continue
      expect(readColumn(january, opening), `the sheet, ${january}`).toEqual(readColumn(december, closing))
    }
  },
)

type Pairs = Record<string, [unknown, unknown]>

/**
 * Takes the place of a row that the sheet leaves out because it has no amounts.
 */
const NONE = [0, 0]

function pairEnterpriseFigures({ books, sumBooked }: RandomBooks, range: string, unposted: boolean): Pairs {
  const [sheet, income, flows, equity] = REPORT_TYPES.enterprise.map((type) =>
    readFigures(books.build(type, range, { unposted })),
  )
  const cash = sheet!.货币资金 ?? NONE
  const netFlow = flows!.net_cash?.[0] ?? 0
  // Profit is a net credit and so a negative sum. It is subtracted from 0 instead of negated,
  // because toEqual tells -0 from 0.
  return {
    'both sides': [sheet!.资产总计, sheet!['负债和所有者权益（或股东权益）总计']],
    'net flow and the sheet': [netFlow, cash[0]! - cash[1]!],
    'net flow and the vouchers': [
      netFlow,
      sumBooked(range, unposted, ({ is_cash_flow }) => is_cash_flow === true),
    ],
    'ending and beginning cash': [[flows!.ending_cash?.[0] ?? 0, flows!.beginning_cash?.[0] ?? 0], cash],
    'net profit': [
      income!.net_profit?.[0] ?? 0,
      0 - sumBooked(range, unposted, ({ category }) => category === 'profit_loss'),
    ],
    'closing and opening equity': [
      [equity!['current-ending']?.at(-1) ?? 0, equity!['current-beginning']?.at(-1) ?? 0],
      sheet!['所有者权益（或股东权益）合计'] ?? NONE,
    ],
  }
}

function pairNpoFigures({ books, sumBooked }: RandomBooks, range: string, unposted: boolean): Pairs {
  const sheet = readFigures(books.build('balance_sheet', range, { unposted }))
  const netFlow = readTotals(books.build('cashflow_statement', range, { unposted })).net_cash_flow
  const always: Pairs = {
    'both sides': [sheet.资产总计, sheet.负债和净资产总计],
    'net flow and the vouchers': [
      netFlow,
      sumBooked(range, unposted, ({ is_cash_flow }) => is_cash_flow === true),
    ],
  }
  // The opening column leaves out last year's unposted vouchers, which the closing one may hold.
  if (unposted) return always
  // Closing less opening, in the column order of the npo sheet.
  const changeOf = (label: string) => (sheet[label]?.[1] ?? 0) - (sheet[label]?.[0] ?? 0)
  // The columns from the fourth on hold the year to date, as unrestricted, restricted and total,
  // which is the order of the three labels below.
  const change = readFigures(books.build('activity_statement', range))['net-assets-change']?.slice(3) ?? [
    0, 0, 0,
  ]
  return {
    ...always,
    'net flow and the sheet': [netFlow, changeOf('货币资金')],
    'change in net assets': [change, ['非限定性净资产', '限定性净资产', '净资产合计'].map(changeOf)],
  }
}
