/*
 * Covers both ends of the operation log: what a stored row looks like after appending, and how
 * rows are written out as CSV. The first test goes through a real test database, the second hands
 * rows straight to the export.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { appendOperationLog } from '../../services/logs/appendOperationLog.ts'
import { appendActorOperationLog, exportOperationLogsAsCsv } from './operationLog.ts'

test('a row keeps what was given and leaves blanks out', () => {
  const db = openTestDatabase()
  // The target id 0 must survive as '0' while the blank target type becomes null, so emptiness
  // cannot be judged by falsiness. The undefined file vanishes from the JSON.
  const id = appendOperationLog(db, {
    ledgerId: 3,
    userId: 1,
    username: ' admin ',
    module: ' voucher ',
    action: 'delete',
    targetType: '  ',
    targetId: 0,
    reason: ' wrong month ',
    details: { period: '2025-03', file: undefined },
  })
  // Without an actor both user columns are null. The blanks around this target id stay, unlike
  // those around the module above.
  appendActorOperationLog({ db, actor: null }, { module: 'auth', action: 'login', targetId: ' 7 ' })
  expect(
    db
      .prepare('SELECT * FROM operation_logs')
      .all()
      .map((row) => ({ ...row })),
  ).toEqual([
    {
      id,
      ledger_id: 3,
      user_id: 1,
      username: 'admin',
      module: 'voucher',
      action: 'delete',
      target_type: null,
      target_id: '0',
      reason: 'wrong month',
      approval_tag: null,
      details_json: '{"period":"2025-03"}',
      created_at: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
    },
    expect.objectContaining({ user_id: null, username: null, target_id: ' 7 ', details_json: '{}' }),
  ])
})

const HEADER =
  'id,created_at,module,action,ledger_id,user_id,username,target_type,target_id,reason,approval_tag,details_json'

test('the CSV of rows cannot run formulas and quotes what would break its lines', () => {
  // The number -7 is exported bare, but the text '-7' gets an apostrophe, since only texts can
  // pass for formulas.
  const row = {
    id: -7,
    created_at: 'now',
    module: '=1+1',
    action: '  -5',
    ledger_id: null,
    user_id: 1,
    username: 'a,b',
    target_type: 'x',
    target_id: '-7',
    reason: 'say "a, b"',
    approval_tag: '@a',
    details_json: '+a\nb',
  }
  expect(exportOperationLogsAsCsv([])).toBe(HEADER)
  expect(exportOperationLogsAsCsv([row])).toBe(
    `${HEADER}\n-7,now,'=1+1,'  -5,,1,"a,b",x,'-7,"say ""a, b""",'@a,"'+a\nb"`,
  )
})
