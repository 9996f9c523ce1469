/*
 * Stores vouchers and statement snapshots in a test database, builds print documents from them and
 * checks what would reach the page. The voucher test covers order, names and sums. The statement
 * tests cover the two stored forms, tables and sections, and then the orientation, scale and locks
 * of a batch. Amounts go in as cents and are expected in yuan.
 */
import { expect, test } from 'vitest'
import type { PrintPreparePayload } from '../../../../shared/contracts/requests/print.ts'
import type { ReportSnapshotContent, ReportType } from '../../../../shared/contracts/statement.ts'
import { saveTestVoucher } from '../../../../test/support/books.ts'
import { openPrintBooks } from '../../../../test/support/features/printBooks.ts'
import { insertTestSnapshot } from '../../../../test/support/features/reportSnapshots.ts'
import { storeVoucher } from '../../../../test/support/features/storedVouchers.ts'
import { buildVoucherSegmentHtml } from '../pages/voucherPage.ts'
import type { PrintTableSegment, PrintVoucherSegment } from '../printDocument.ts'
import { createPrintDocument } from './createPrintDocument.ts'

const vouchers = (...voucherIds: number[]): PrintPreparePayload => ({
  type: 'voucher',
  voucherIds,
  layout: 'single',
  doubleGapPx: 24,
})

test('vouchers are printed by day, then word, then number, with their names and sums', async () => {
  const { db, admin } = await openPrintBooks()
  await saveTestVoucher(admin, 1, {
    entries: [
      ['1122', 0.1],
      ['1122', 0.2],
      ['2202', -0.3],
    ],
    status: 1,
  })
  // Day 04 has the highest number and still precedes day 05. Within day 05, 记 2 goes before 结 1
  // and 转 1, so the word outranks the number.
  for (const [date, word, number] of [
    ['05', '转', 1],
    ['05', '结', 1],
    ['05', '记', 2],
    ['04', '收', 9],
  ] as const)
    storeVoucher(db, 1, `2026-01-${date}`, [['9999', 5]], { word, number })

  // The ids are passed backwards, so the expected order cannot come from the request.
  const { type, document } = createPrintDocument(db, vouchers(5, 4, 3, 2, 1))
  const segment = document.segments[0] as PrintVoucherSegment
  const [first, ...others] = segment.vouchers
  expect(type).toBe('batch')
  expect(others.map(({ voucherWord }) => voucherWord)).toEqual(['收', '记', '结', '转'])
  // No subject has the code 9999: the entry is still printed, with an empty name. Its 5 cents
  // become 0.05.
  expect(others[0]!.entries).toMatchObject([{ subjectCode: '9999', subjectName: '', debitAmount: 0.05 }])
  // The sum is exact because cents are added first: 10 + 20 = 30, then 0.3. Adding 0.1 and 0.2 as
  // fractions would give 0.30000000000000004.
  expect(first).toMatchObject({
    creatorName: '王会计',
    auditorName: '王会计',
    bookkeeperName: '',
    totalDebit: 0.3,
    totalCredit: 0.3,
    entries: [{ subjectName: '应收账款', debitAmount: 0.1 }, { debitAmount: 0.2 }, { creditAmount: 0.3 }],
  })
  expect(buildVoucherSegmentHtml(segment, false)).not.toContain('undefined')
})

/**
 * The line has both an amount and a cell, with different values, so the result shows which one was
 * read: 1.5 or 2.5.
 */
const sections = [
  {
    key: 's',
    title: '',
    rows: [{ key: 'r', lineNo: '1', label: '现金', amountCents: 150, cells: { end: 250 } }],
  },
]
const cashFlow = {
  key: 't',
  columns: ['item', 'current', 'previous'].map((key) => ({ key, label: key })),
  rows: [
    { key: 'r', cells: [{ value: '流入' }, { value: 150, isAmount: true }, { value: 9, isAmount: true }] },
  ],
}
const twoColumns = ['start', 'end'].map((key) => ({ key, label: key }))

// Tables win over sections when both are stored. An empty list of tables still counts as tables:
// it yields no rows, though the columns fall back to those of sections. In the last case 'start'
// has no cell and becomes 0, while 'end' gives 250 / 100 = 2.5.
test.each<[string, Partial<ReportSnapshotContent>, string[], unknown[]]>([
  ['tables', { tables: [cashFlow], sections }, ['item', 'current'], [['t-r', '流入', 1.5]]],
  ['an empty list of tables', { tables: [], sections }, ['项目', '金额'], []],
  ['sections', { sections, tableColumns: [] }, ['项目', '金额'], [['s-r', '1 现金', 1.5]]],
  [
    'sections with columns',
    { sections, tableColumns: twoColumns },
    ['项目', 'start', 'end'],
    [['s-r', '1 现金', 0, 2.5]],
  ],
])('a statement stored with %s', async (_, content, labels, rows) => {
  const { db } = await openPrintBooks()
  const snapshotId = insertTestSnapshot(db, 1, { report_type: 'cashflow_statement', content })
  // Drops the 'previous' column along with its cells, so the 9 must not appear in the expected
  // row.
  const renderOptions = { showCashflowPreviousAmount: false }
  const segment = createPrintDocument(db, { type: 'report', snapshotId, renderOptions }).document
    .segments[0] as PrintTableSegment
  expect(segment.columns.map(({ label }) => label)).toEqual(labels)
  expect(segment.columns.map(({ align }) => align)).toEqual(
    labels.map((_, index) => (index ? 'right' : 'left')),
  )
  expect(segment.rows.map(({ key, cells }) => [key, ...cells.map(({ value }) => value)])).toEqual(rows)
})

// The balance sheet is among the single-page reports, so its scale is estimated and locked. The
// other two keep 100 and stay unlocked.
test.each<[ReportType, string, number, boolean]>([
  ['balance_sheet', 'portrait', 55, true],
  ['income_statement', 'portrait', 100, false],
  ['equity_statement', 'landscape', 100, false],
])(
  'a batch of %s starts in %s at %i %%, by its first statement',
  async (report_type, orientation, scalePercent, isLocked) => {
    const { db } = await openPrintBooks()
    // The statement of 40 rows comes first, and the scale for both is estimated from it alone.
    const snapshotIds = [40, 1].map((rowCount) => {
      const tables = [{ ...cashFlow, rows: Array(rowCount).fill(cashFlow.rows[0]) }]
      return insertTestSnapshot(db, 1, {
        report_type,
        period: `${rowCount}`,
        content: { title: '报表', tables },
      })
    })
    expect(createPrintDocument(db, { type: 'batch', batchType: 'report', snapshotIds })).toMatchObject({
      document: { title: '报表 批量打印', segments: { length: 2 } },
      settings: { orientation, scalePercent },
      controlLocks: isLocked ? { orientation: true, scalePercent: true } : null,
    })
  },
)
