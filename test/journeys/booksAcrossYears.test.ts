/*
 * Posts the same small business through the installed command line under two accounting standards,
 * then compares the subject balances with the detail ledgers. The steps follow the calendar:
 * opening amounts, a December expense, the carry-forward, the closing of the period, the move to
 * January and an expense there. Amounts go in as decimal text and come back in cents, which lets
 * the sums be compared exactly.
 */
import { expect, test } from 'vitest'
import type { DetailLedgerResult, SubjectBalanceRow } from '../../shared/contracts/requests/book.ts'
import { openInstalledCli } from '../support/installedCli.ts'

test.each([
  { standardType: 'enterprise', capital: '4001', expense: '6602', stock: '1405' },
  { standardType: 'npo', capital: '3101', expense: '5301', stock: '1201' },
])(
  '$standardType books agree before, across and after the end of a year',
  ({ standardType, capital, expense, stock }) => {
    const { run, signIn } = openInstalledCli()
    signIn()
    const ledgerId = run<{ id: number }>('ledger create', {
      name: '甲',
      standardType,
      startPeriod: '2025-12',
    }).id
    const twoSides = (debited: string, credited: string, amount: string) => [
      { summary: '记', subjectCode: debited, debitAmount: amount },
      { summary: '记', subjectCode: credited, creditAmount: amount },
    ]
    // A saved voucher must be audited before it can be bookkept, so the order of the two actions
    // counts.
    function post({ voucherId }: { voucherId: number }) {
      for (const action of ['audit', 'bookkeep']) run('voucher batch', { action, voucherIds: [voucherId] })
    }
    const spend = (voucherDate: string, amount: string) =>
      post(run('voucher save', { ledgerId, voucherDate, entries: twoSides(expense, stock, amount) }))

    run('initial-balance save', { ledgerId, period: '2025-12', entries: twoSides(stock, capital, '1000') })
    spend('2025-12-31', '100.01')
    post(run('carry-forward execute', { ledgerId, period: '2025-12' }))
    run('period close', { ledgerId, period: '2025-12' })
    run('ledger update', { id: ledgerId, currentPeriod: '2026-01' })
    spend('2026-01-01', '20.02')

    // The stock opens at 100000 cents. December takes 10001 and leaves 89999, January takes 2002
    // and leaves 87997. The middle range spans the closed year, and the first begins before the
    // ledger does and must still show the opening amount.
    for (const [startDate, endDate, opening, ending] of [
      ['2025-01-01', '2025-12-31', 100000, 89999],
      ['2025-12-15', '2026-01-31', 100000, 87997],
      ['2026-01-01', '2026-01-31', 89999, 87997],
    ] as const) {
      const query = { ledgerId, startDate, endDate }
      const rows = run<SubjectBalanceRow[]>('book subject-balances', query).filter((row) => row.level === 1)
      const net = (row: SubjectBalanceRow, part: 'opening' | 'period' | 'ending') =>
        row[`${part}_debit_amount`] - row[`${part}_credit_amount`]
      expect(rows.reduce((sum, row) => sum + net(row, 'ending'), 0)).toBe(0)
      expect(rows[0]).toMatchObject({ opening_debit_amount: opening, ending_debit_amount: ending })
      for (const row of rows) {
        const detail = run<DetailLedgerResult>('book detail-ledger', {
          ...query,
          subjectCode: row.subject_code,
        })
        const { balance_side: side, balance_amount: cents } = detail.rows.at(-1)!
        // Credit balances are turned negative to match debit minus credit. Opening plus movement
        // and the last line of the detail ledger must both arrive at the ending balance.
        expect([net(row, 'opening') + net(row, 'period'), side === 'credit' ? -cents : cents]).toEqual([
          net(row, 'ending'),
          net(row, 'ending'),
        ])
      }
    }
  },
)
