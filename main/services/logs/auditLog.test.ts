/*
 * Checks how the audit listing merges the rows of operation_logs with the events of the file
 * operation journal. The books are filled once, with five log rows and three events, and the tests
 * only read them, so a changed row shifts the ids expected in several tests. Events appear under
 * negative ids and log rows under positive ones. The tests go from order and paging through
 * masking, filters and refusals to the query plan.
 */
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import { createOperationBooks } from '../../../test/support/features/operationBooks.ts'
import { FileOperationJournal } from '../operations/fileOperationJournal.ts'
import { listAuditableOperations } from './auditLog.ts'

let books: ReturnType<typeof createOperationBooks>

const NEW_YEAR = '2025-01-01T00:00:00.000Z'

beforeAll(() => {
  books = createOperationBooks()
  const insert = books.db.prepare(
    `INSERT INTO operation_logs (id, ledger_id, username, module, action, target_id, reason, details_json, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  // Rows 1 and 2 lie at the same instant in two written forms of time, so only their ids decide
  // which is newer. Rows 2 to 5 carry details that are not shown as they stand: a count as text,
  // an unknown state, a month without its zero, no JSON at all, a numeric operation id.
  const rows: [
    number,
    number | null,
    string,
    string,
    string,
    string | null,
    string | null,
    string,
    string,
  ][] = [
    [
      1,
      7,
      'boss',
      'voucher',
      'save',
      '12',
      null,
      '{"period":"2025-01","entryCount":3,"before":"秘密"}',
      NEW_YEAR,
    ],
    [
      2,
      7,
      'li',
      'voucher',
      'delete',
      null,
      '重复_100%',
      '{"state":"failed","rowCount":"5"}',
      '2025-01-01 00:00:00',
    ],
    [
      3,
      8,
      'li',
      'archive',
      'export',
      'D:\\备份\\a.zip',
      null,
      '{"state":"odd","period":"2025-1"}',
      '2025-01-02 08:00:00',
    ],
    [4, null, 'boss', 'backup', 'create', 'FILE:/tmp/a', null, 'no json', '2025-01-03T00:00:00.000Z'],
    [5, null, 'boss', 'auth', 'login', 'abc', null, '{"operationId":5}', '2025-01-03T00:00:00.000Z'],
  ]
  for (const row of rows) insert.run(...row)

  const journal = new FileOperationJournal(books.databasePath)
  const db = new DatabaseSync(journal.databasePath)
  db.exec(`INSERT INTO operations (operation_id, kind, actor_id, username, ledger_id, request_hash, state, created_at,
             updated_at, steps_json)
           VALUES ('op-1', 'backup_create', 9, 'boss', 7, '', 'succeeded', '', '', '["files_staged"]')`)
  // Events 5 and 6 share their time with log rows 4 and 5, so position decides, which for an event
  // is its own id. That gives event 6, then log 5 before event 5 because id 5 is greater than -5,
  // then log 4. Event 4 is a second older and follows them.
  for (const [id, state, time] of [
    [4, 'planned', '2025-01-02T23:59:59.000Z'],
    [5, 'running', '2025-01-03T00:00:00.000Z'],
    [6, 'succeeded', '2025-01-03T00:00:00.000Z'],
  ] as const) {
    db.prepare(`INSERT INTO events VALUES (?, 'op-1', ?, ?, NULL, 'not_needed')`).run(id, state, time)
  }
  db.close()
  journal.close()
})

afterAll(() => books.remove())

/**
 * The loose parameter type lets malformed filters through to the check at run time.
 */
const listIds = (filters: object) => listAuditableOperations(books.db, filters).map((row) => row.id)

test('shows both sources in the order of time, page by page', () => {
  const all = [-6, 5, -5, 4, -4, 3, 2, 1]
  expect(listIds({})).toEqual(all)
  const pages: number[] = []
  let last: AuditLogRow | undefined
  // The first round passes an undefined cursor, which counts as absent. Later rounds hand back the
  // time and signed id of the last row, and the empty page after id 1 ends the loop. With one row
  // a page, each tie has to be resolved by the cursor alone.
  do {
    const cursor = last && { createdAt: last.created_at, id: last.id }
    last = listAuditableOperations(books.db, { cursor, limit: 1 })[0]
    if (last) pages.push(last.id)
  } while (last)
  expect(pages).toEqual(all)
})

test('shows what administrators may see and hides paths and former values', () => {
  // Object.values drops the key names, so the expected lists depend on the key order of
  // details_json; for log rows it is state, operationId, rowCount, entryCount, period.
  const shown = listAuditableOperations(books.db).map(
    ({ id, target_id, status, operation_id, details_json }) => [
      id,
      target_id,
      status,
      operation_id,
      Object.values(JSON.parse(details_json)),
    ],
  )
  const hidden = '[敏感路径已隐藏]'
  // An unknown or absent state shows as succeeded, and values of the wrong kind become null, such
  // as '2025-1' in row 3. The targets of rows 3 and 4 are paths and get masked, while '12' and
  // 'abc' stay.
  expect(shown).toEqual([
    [-6, 'op-1', 'succeeded', 'op-1', ['op-1', 'succeeded', null, 'not_needed', ['files_staged']]],
    [5, 'abc', 'succeeded', null, ['succeeded', null, null, null, null]],
    [-5, 'op-1', 'running', 'op-1', ['op-1', 'running', null, 'not_needed', ['files_staged']]],
    [4, hidden, 'succeeded', null, ['succeeded', null, null, null, null]],
    [-4, 'op-1', 'planned', 'op-1', ['op-1', 'planned', null, 'not_needed', ['files_staged']]],
    [3, hidden, 'succeeded', null, ['succeeded', null, null, null, null]],
    [2, null, 'failed', null, ['failed', null, null, null, null]],
    [1, '12', 'succeeded', null, ['succeeded', null, null, 3, '2025-01']],
  ])
})

// Blank texts filter nothing. 08:00 at +08:00 is midnight UTC, so start and end meet in one
// instant and both bounds are inclusive. Keywords are plain text, not patterns: '100_' does not
// match '100%'. They search the row as shown, so the mask is found but the hidden 'zip' is not.
test.each<[filters: object, ids: number[]]>([
  [{ ledgerId: 7 }, [-6, -5, -4, 2, 1]],
  [{ userId: 9, module: 'file_operation', action: 'backup_create' }, [-6, -5, -4]],
  [{ module: '', action: '', operationId: '', keyword: '  ' }, [-6, 5, -5, 4, -4, 3, 2, 1]],
  [{ status: 'failed' }, [2]],
  [{ operationId: 'op-1', limit: 2 }, [-6, -5]],
  [{ operationId: 'OP-1' }, []],
  [{ startTime: '2025-01-01T08:00:00+08:00', endTime: NEW_YEAR }, [2, 1]],
  [{ startTime: '2025-01-03T00:00Z' }, [-6, 5, -5, 4]],
  [{ keyword: 'LI' }, [3, 2]],
  [{ keyword: '_100%' }, [2]],
  [{ keyword: '100_' }, []],
  [{ keyword: 'voucher save' }, [1]],
  [{ keyword: '"period":"2025-01"' }, [1]],
  [{ keyword: 'entryCount' }, [5, 4, 3, 2, 1]],
  [{ keyword: '敏感路径' }, [4, 3]],
  [{ keyword: '秘密' }, []],
  [{ keyword: 'zip' }, []],
])('%j selects %j', (filters, ids) => {
  expect(listIds(filters)).toEqual(ids)
})

// Only undefined counts as absent, so null is refused. The limits are 1000 rows and 200
// characters, each exceeded here by one. The reversed pair differs by a single second once both
// times are read as UTC, and the form with a space is accepted in a cursor only.
test.each([
  null,
  [],
  { ledgerId: null },
  { ledgerId: 0 },
  { userId: '3' },
  { userId: 2 ** 53 },
  { limit: 0 },
  { limit: 1001 },
  { limit: 1.5 },
  { module: 'a'.repeat(201) },
  { status: '' },
  { startTime: '2025-01-01T00:00:00' },
  { endTime: '2025-01-01 00:00:00' },
  { startTime: '2025-01-01T00:00:01Z', endTime: '2025-01-01T08:00:00+08:00' },
  { cursor: null },
  { cursor: { createdAt: NEW_YEAR, id: 0 } },
  { cursor: { createdAt: '2025-01-01', id: 1 } },
])('refuses %j', (filters) => {
  expect(() => listIds(filters as object)).toThrow(
    expect.objectContaining({ code: 'VALIDATION_ERROR', message: '操作日志筛选条件无效' }),
  )
})

test('reads a page along the index of time, however long the log is', () => {
  // The journal is read through a connection of its own, so the last call seen here is the query
  // on operation_logs.
  const prepare = vi.spyOn(books.db, 'prepare')
  listIds({ ledgerId: 7, module: 'voucher', cursor: { createdAt: NEW_YEAR, id: 9 }, startTime: NEW_YEAR })
  const sql = prepare.mock.calls.at(-1)![0]
  prepare.mockRestore()
  const plan = books.db.prepare(`EXPLAIN QUERY PLAN ${sql}`).all({})
  // A single search step means that no separate sort takes place. The lower bound comes from
  // startTime and the upper one from the cursor; an index on ledger or module would show up here
  // as a different plan.
  expect(plan.map((step) => step.detail)).toEqual([
    'SEARCH operation_logs USING INDEX idx_operation_logs_audit_time (<expr>>? AND <expr><?)',
  ])
})
