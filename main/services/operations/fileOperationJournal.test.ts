/*
 * Exercises the journal of file operations against real SQLite files: where it lies, who may
 * change it, which state changes it takes, and what it keeps of steps, results and plans. Each
 * test starts with fresh books, a journal beside them and a held lease, shared through three
 * module variables. A test that closes the journal or gives up the lease has to assign a usable
 * one again, because the teardown releases the one and closes the other. What happens between
 * processes is checked with short scripts that run in a second process.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { recordFileOperationCommit } from './fileOperationCommit.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import {
  classifyFileOperationError,
  type FileOperationState,
  requireOperationId,
} from './fileOperationRecord.ts'

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let lease: FileOperationLease
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  lease = journal.tryAcquire()!
})
afterEach(() => {
  // The lock is a connection of its own, so closing the journal would leave it open. Releasing
  // twice does no harm, but closing a journal twice throws.
  lease.release()
  journal.close()
  books.remove()
})

function planOperation(): string {
  return journal.plan(lease, identityOf()).operationId
}

/**
 * Reads the events through a separate connection, because the journal has no method that gives
 * them. It sees only what has been committed.
 */
function countEvents(operationId: string): unknown {
  const db = new DatabaseSync(journal.databasePath, { readOnly: true })
  try {
    return db.prepare('SELECT count(*) AS count FROM events WHERE operation_id = ?').get(operationId)!.count
  } finally {
    db.close()
  }
}

test('a journal keeps its identity and refuses other versions and relative paths', () => {
  // Windows has no such permission bits. The mask takes the file type out of the mode: 0o40700 &
  // 0o777 is 0o700.
  if (process.platform !== 'win32') expect(statSync(journal.root).mode & 0o777).toBe(0o700)
  const again = new FileOperationJournal(books.databasePath)
  expect(again.journalId).toBe(journal.journalId)
  again.close()

  journal.close()
  const db = new DatabaseSync(journal.databasePath)
  // Version 0 marks a new file and 1 is what the journal writes, so 2 is the nearest one that it
  // has to refuse.
  db.exec('PRAGMA user_version = 2')
  db.close()
  expect(() => new FileOperationJournal(books.databasePath)).toThrow('不支持的文件操作记录版本')
  expect(() => new FileOperationJournal('other.db')).toThrow('操作记录必须使用显式绝对数据库路径')
  // The path is checked before the folder is made, so the refused call leaves nothing in the
  // working directory.
  expect(existsSync('other.db.operations')).toBe(false)
  // The teardown needs an open journal to close. It belongs to other books, because the first
  // journal now carries version 2.
  journal = new FileOperationJournal(join(books.folder, 'other.db'))
})

test('a write-protected journal or lock can be used again once the protection is gone', async () => {
  journal.close()
  journal = new FileOperationJournal(join(books.folder, 'other.db'))
  const root = `${books.databasePath}.operations`
  const paths = ['journal.sqlite', 'execution-lock.sqlite'].map((name) => join(root, name))
  // The setup's lease stays held here, so an unprotected tryAcquire gives undefined in the second
  // process, which is no error. Only thrown messages are printed. Mode bits do not stop root,
  // hence the call of dropRootRights before the loop.
  const { ended } = startSecondProcess(`
    import { chmodSync } from 'node:fs'
    import { FileOperationJournal } from './main/services/operations/fileOperationJournal.ts'
    dropRootRights(${JSON.stringify([books.folder, root, ...paths])})
    const open = () => new FileOperationJournal(${JSON.stringify(books.databasePath)}).tryAcquire()
    for (const path of ${JSON.stringify(paths)}) {
      chmodSync(path, 0o444)
      try { open() } catch (error) { console.log(error.message) }
      chmodSync(path, 0o644)
      open()
    }
    process.disconnect()`)
  // One message for each path, in order. Anything more would mean that opening still failed after
  // the protection was lifted.
  expect(await ended).toBe(
    paths.map((path) => `账簿文件不能写入：${path}。请取消它的只读属性，或检查权限后重试。\n`).join(''),
  )
})

test.each(['operations', 'events'])(
  'a page of %s that is damaged is told as the journal, not as the books',
  (table) => {
    lease.release()
    // Both connections have to go first: the damage must reach a file that nobody has in memory,
    // and the lock must be free for the new lease below.
    journal.close()
    const db = new DatabaseSync(journal.databasePath)
    const { page } = db.prepare('SELECT rootpage AS page FROM sqlite_schema WHERE name = ?').get(table) as {
      page: number
    }
    const { page_size: size } = db.prepare('PRAGMA page_size').get() as { page_size: number }
    db.close()
    const bytes = readFileSync(journal.databasePath)
    // SQLite counts pages from 1, so page 3 of 4096 bytes covers the bytes 8192 up to 12288. Page
    // 1 with the schema stays whole, which is why the journal still opens.
    writeFileSync(journal.databasePath, bytes.fill(0xee, (page - 1) * size, page * size))

    journal = new FileOperationJournal(books.databasePath)
    lease = journal.tryAcquire()!
    // Planning writes to both tables, a row to operations and its first event to events, so it
    // meets the damage in either case.
    expect(planOperation).toThrow(expect.objectContaining({ path: journal.databasePath, isSideFile: true }))
  },
)

test('processes that open a new journal at the same moment share one identity', async () => {
  const code = `
    import { FileOperationJournal } from './main/services/operations/fileOperationJournal.ts'
    const { path, start } = JSON.parse(process.env.WORK)
    while (Date.now() < start);
    for (let index = 0; index < 20; index++) {
      const journal = new FileOperationJournal(path + index)
      console.log(journal.journalId)
      journal.close()
    }
    process.exit()`
  // The start lies half a second ahead so that all three processes are up and waiting in their
  // loop by then. Twenty new journals give twenty chances for a collision.
  const work = { path: join(books.folder, 'new-'), start: Date.now() + 500 }
  const processes = [1, 2, 3].map(() => startSecondProcess(code, { WORK: JSON.stringify(work) }))
  const outputs = await Promise.all(processes.map(({ ended }) => ended))
  // Each output is the list of ids in order, so one distinct text means agreement on every
  // journal. The length check below rules out three outputs that agree because they are empty.
  expect(new Set(outputs).size).toBe(1)
  expect(outputs[0]!.trim().split('\n')).toHaveLength(20)
})

test('one lease at a time gives the right to change operations', () => {
  const other = new FileOperationJournal(books.databasePath)
  const id = planOperation()
  expect(other.tryAcquire()).toBeUndefined()
  // On a full disk there would be no room for it, and nothing could be undone.
  expect(existsSync(join(journal.root, 'execution-lock.sqlite-journal'))).toBe(false)
  // A lease is bound to the journal object that gave it out. Another object on the same file
  // cannot use it, even while the lock is held.
  expect(() => other.plan(lease, identityOf())).toThrow('操作租约无效')
  lease.release()
  expect(() => journal.transition(lease, id, 'running')).toThrow('操作租约无效')
  lease = other.tryAcquire()!
  other.transition(lease, id, 'running')
  expect(journal.requireRecord(id).state).toBe('running')
  other.close()
})

test('an operation id stands for one request', () => {
  // Written in capitals, to show that the record carries the id in lower case.
  const identity = identityOf({ operationId: '3F2504E0-4F89-41D3-9A0C-0305E82C3301' })
  const record = journal.plan(lease, identity)
  expect(record).toMatchObject({
    operationId: identity.operationId.toLowerCase(),
    state: 'planned',
    attempt: 0,
    compensation: 'not_needed',
    completedSteps: [],
    recoveryPlan: {},
    result: null,
  })
  // The user name is not part of what makes a request the same. The record keeps the first name,
  // and no second event is written.
  expect(journal.plan(lease, { ...identity, username: 'renamed' })).toEqual(record)
  expect(countEvents(record.operationId)).toBe(1)
  // Each change alone is enough to make it another request. The hash here is well formed, so it
  // fails on the comparison and not on its shape.
  for (const change of [{ ledgerId: null }, { actorId: 2 }, { requestHash: 'a'.repeat(64) }]) {
    expect(() => journal.plan(lease, { ...identity, ...change })).toThrow('operationId 已绑定其他请求')
  }
  expect(() => journal.plan(lease, identityOf({ requestHash: 'x' }))).toThrow('操作种类或请求摘要无效')
  expect(journal.list()).toHaveLength(1)
})

// Each row holds the states passed through after planning, the state then asked for, and the
// outcome: an error message, "nothing" for a repeat that writes nothing, or "event" for a change
// that is noted.
test.each<[FileOperationState[], FileOperationState, string]>([
  [[], 'succeeded', '非法的文件操作状态转换'],
  [['running'], 'planned', '非法的文件操作状态转换'],
  [['running', 'succeeded'], 'recovery_required', '非法的文件操作状态转换'],
  [['running', 'failed'], 'succeeded', '非法的文件操作状态转换'],
  [[], 'planned', 'nothing'],
  [['running'], 'running', 'nothing'],
  [['running', 'succeeded'], 'succeeded', 'nothing'],
  [['running', 'failed'], 'failed', 'event'],
  [['running', 'recovery_required'], 'recovery_required', 'event'],
  [['running', 'recovery_required'], 'running', 'event'],
])('after %j the state %s gives: %s', (states, state, outcome) => {
  const id = planOperation()
  for (const earlier of states) journal.transition(lease, id, earlier)
  const before = journal.requireRecord(id)
  const change = () => journal.transition(lease, id, state)
  if (outcome === 'nothing' || outcome === 'event') change()
  else expect(change).toThrow(outcome)
  // Planning writes one event and each earlier state one more. After running and failed that makes
  // 3, and asking for failed again makes 4.
  expect(countEvents(id)).toBe(states.length + (outcome === 'event' ? 2 : 1))
  if (outcome !== 'event') expect(journal.requireRecord(id)).toEqual(before)
})

test('a run is tried again only once its traces are undone', () => {
  const id = planOperation()
  journal.transition(lease, id, 'running', { compensation: 'pending' })
  journal.checkpoint(lease, id, 'files_staged')
  journal.checkpoint(lease, id, 'files_staged')
  journal.transition(lease, id, 'recovery_required', { errorCode: 'EXDEV' })
  expect(journal.requireRecord(id)).toMatchObject({ errorCode: 'EXDEV', completedSteps: ['files_staged'] })
  // The same change passes in the table above, where compensation was never set to pending.
  expect(() => journal.transition(lease, id, 'running')).toThrow('补偿未完成，禁止直接重试')
  expect(() => journal.transition(lease, id, 'failed', { errorCode: '/home/a' })).toThrow(
    '错误类别不得包含敏感上下文',
  )
  expect(journal.listUnsettled().map((operation) => operation.operationId)).toEqual([id])
  // Failed with completed compensation counts as settled, so the operation leaves the list.
  journal.transition(lease, id, 'failed', { compensation: 'completed' })
  expect(journal.listUnsettled()).toEqual([])
  // The second start raises the attempt from 1 to 2 and clears the finish time of the first.
  journal.transition(lease, id, 'running', { completedSteps: [] })
  expect(journal.requireRecord(id)).toMatchObject({ attempt: 2, finishedAt: null, completedSteps: [] })
})

test('steps and results belong to a running operation, plans to every unfinished one', () => {
  const id = planOperation()
  expect(() => journal.checkpoint(lease, id, 'files_staged')).toThrow('只有运行中操作可以记录步骤')
  expect(() => journal.savePreparedResult(lease, id, {})).toThrow('只有运行中操作可以准备返回结果')
  journal.transition(lease, id, 'running')
  expect(() => journal.checkpoint(lease, id, 'Files')).toThrow('步骤名称无效')
  // JSON.stringify gives undefined for the first and throws for the second, and both must end in
  // the same message.
  for (const result of [undefined, 1n]) {
    expect(() => journal.savePreparedResult(lease, id, result)).toThrow('文件操作结果必须可以序列化')
  }
  // The SHA-256 of {"a":1}.
  expect(journal.savePreparedResult(lease, id, { a: 1 })).toBe(
    '015abd7f5cc57a2dd94b7590f04ad8084273905ee33ec5cebeae62276a97f862',
  )
  journal.saveRecoveryPlan(lease, id, { parent: '/a' })
  // The result is not passed again here: a state change leaves the stored one as it is.
  journal.transition(lease, id, 'succeeded')
  expect(journal.requireRecord(id)).toMatchObject({ result: { a: 1 }, recoveryPlan: { parent: '/a' } })
  expect(() => journal.saveRecoveryPlan(lease, id, {})).toThrow('当前操作状态不允许更改恢复计划')
})

test('a commit marker is part of a business transaction', () => {
  const marker = {
    operationId: identityOf().operationId,
    journalId: journal.journalId,
    requestHash: 'a'.repeat(64),
    resultDigest: 'b'.repeat(64),
  }
  expect(() => recordFileOperationCommit(books.db, marker)).toThrow('文件操作提交标记必须位于业务事务中')
  books.db.exec('BEGIN')
  expect(() => recordFileOperationCommit(books.db, { ...marker, resultDigest: 'B' })).toThrow(
    '文件操作提交摘要无效',
  )
  recordFileOperationCommit(books.db, marker)
  // The failed insert undoes only itself. The transaction stays open, so the ROLLBACK below still
  // has something to end.
  expect(() => recordFileOperationCommit(books.db, marker)).toThrow(/UNIQUE/)
  books.db.exec('ROLLBACK')
})

test('errors are kept by category', () => {
  const busy = () => {
    // The lease of the setup already holds this lock, and without a timeout SQLite reports that at
    // once.
    const db = new DatabaseSync(join(journal.root, 'execution-lock.sqlite'), { timeout: 0 })
    try {
      db.exec('BEGIN EXCLUSIVE')
    } finally {
      db.close()
    }
  }
  const errors = [busy, () => statSync(join(books.folder, 'missing')), () => requireOperationId(null)]
  const categories = errors.map((raise) => {
    try {
      // A call that does not throw puts its return value into the list, and the comparison fails.
      return raise()
    } catch (error) {
      return classifyFileOperationError(error)
    }
  })
  expect(categories).toEqual(['SQLITE_BUSY', 'ENOENT', 'OPERATION_FAILED'])
})
