/*
 * Checks how stored reports are listed, completed, refused and deleted, against a database that is
 * opened before each test. The setup creates two ledgers, which the tests address as 1 and 2 in
 * the order of creation. Snapshots are numbered by insertion as well, so the order of the inserts
 * matters to the expected ids.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { insertTestSnapshot } from '../../../test/support/features/reportSnapshots.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import {
  deleteReportSnapshot,
  getReportSnapshotDetail,
  listReportSnapshots,
} from './reportSnapshotCatalog.ts'

const RANGE = {
  report_type: 'income_statement',
  period: '2024.01-2024.02',
  start_period: '2024-01',
  end_period: '2024-02',
  as_of_date: null,
} as const

let db: DatabaseSync

beforeEach(async () => {
  db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  for (const name of ['甲', '乙']) await createTestLedger(admin, { name })
})

// Empty lists filter nothing, and type and period must both match: snapshot 3 has the period of
// RANGE but is no balance sheet. Periods are compared as stored labels, so 2024-03 does not find
// 2024.03.
test.each([
  [{}, [1, 3, 2]],
  [{ reportTypes: [], periods: [] }, [1, 3, 2]],
  [{ reportTypes: ['balance_sheet'] }, [1, 2]],
  [{ reportTypes: ['balance_sheet'], periods: ['2024.03', RANGE.period] }, [2]],
  [{ periods: ['2024-03'] }, []],
])('a ledger lists its own, newest first: %j', (filters, ids) => {
  // Snapshot 1 leads by its later time. Snapshots 2 and 3 share the default time, so the higher id
  // comes first; the fourth belongs to the other ledger.
  insertTestSnapshot(db, 1, { period: '2024.04', generated_at: '2024-05-01T08:00:00.000Z' })
  insertTestSnapshot(db, 1)
  insertTestSnapshot(db, 1, RANGE)
  insertTestSnapshot(db, 2)
  expect(listReportSnapshots(db, { ledgerId: 1, ...filters }).map(({ id }) => id)).toEqual(ids)
})

test('an empty content is completed from its row', () => {
  const id = insertTestSnapshot(db, 1, { ...RANGE, report_name: '利润表', include_unposted_vouchers: 1 })
  expect(getReportSnapshotDetail(db, id).content).toEqual({
    title: '利润表',
    reportType: 'income_statement',
    period: RANGE.period,
    ledgerName: '甲',
    standardType: 'enterprise',
    generatedAt: '2024-04-01T08:00:00.000Z',
    scope: {
      mode: 'range',
      startPeriod: '2024-01',
      endPeriod: '2024-02',
      periodLabel: RANGE.period,
      startDate: '2024-01-01',
      endDate: '2024-02-29',
      asOfDate: null,
      includeUnpostedVouchers: true,
    },
    sections: [],
    totals: [],
  })
})

test('what is stored stays, empty texts too, under the present name of the ledger', () => {
  const id = insertTestSnapshot(db, 1, { content: { title: '', ledgerName: '旧名' } })
  // No scope is stored here, so it is built from the row, while the empty title counts as stored.
  expect(getReportSnapshotDetail(db, id, 1)).toMatchObject({
    ledger_name: '甲',
    content: { title: '', ledgerName: '旧名', scope: { mode: 'month', endDate: '2024-03-31' } },
  })
})

test.each([
  [2, undefined, '报表快照不存在'],
  [1, 2, '报表快照不属于当前账套'],
  [1, 1, '会计期间格式应为 YYYY-MM'],
])('snapshot %s of ledger %s is not read: %s', (snapshotId, ledgerId, message) => {
  // The empty start period fails only when the scope is built. The first two cases therefore also
  // show that existence and ledger are checked before that.
  insertTestSnapshot(db, 1, { start_period: '' })
  expect(() => getReportSnapshotDetail(db, snapshotId, ledgerId)).toThrow(message)
})

test('a snapshot is deleted once, and only in its own ledger', () => {
  const id = insertTestSnapshot(db, 1)
  // The call for ledger 2 must leave the row in place, or the next one could not return true.
  expect([2, 1, 1].map((ledgerId) => deleteReportSnapshot(db, id, ledgerId))).toEqual([false, true, false])
})
