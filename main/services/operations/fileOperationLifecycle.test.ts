/*
 * Runs whole file operations through the lifecycle, from the plan to the recovery, and checks that
 * bookings, files and recorded states agree afterwards. A run stages a small package in the books'
 * folder and books a log row, whose id is the result that a repeated request must get again. Each
 * test has fresh books, a journal and a lifecycle that works on both. Sudden ends are played by a
 * second process that stands still at a chosen moment and is killed there. The recovery is then
 * asked for in this process, through the same journal files.
 */
import { cpSync, existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { type SecondProcess, startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { appendOperationLog } from '../logs/appendOperationLog.ts'
import { fileOperationArtifactRecovery, prepareFileOperationArtifact } from './fileOperationArtifact.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import { FileOperationLifecycle } from './fileOperationLifecycle.ts'
import type { FileOperationIdentity, FileOperationState } from './fileOperationRecord.ts'
import { recoverPendingFileOperations } from './fileOperationRecovery.ts'

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let lifecycle: FileOperationLifecycle
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  // No lease is taken here. The lifecycle gets its own for each run, and one held by the test
  // would make it refuse.
  lifecycle = new FileOperationLifecycle(journal, books.db)
})
afterEach(() => {
  journal.close()
  books.remove()
})

/**
 * Writes the package into the staging folder it is given. Once prepared, the file is found under
 * operation-<id>/result/package.
 */
function prepareIn(identity: FileOperationIdentity, lease: FileOperationLease): void {
  prepareFileOperationArtifact(journal, lease, identity.operationId, books.folder, (staging) =>
    writeFileSync(join(staging, 'package'), 'content'),
  )
}

/**
 * Books one log row. If the transaction is rolled back the row goes with it, and the next run gets
 * the same id again.
 */
function logBackup(): { logId: number } {
  return { logId: appendOperationLog(books.db, { module: 'backup', action: 'create' }) }
}

const countLogs = () => Number(books.db.prepare('SELECT count(*) AS count FROM operation_logs').get()!.count)

/**
 * Runs an operation with the good callbacks unless a test passes others. The lease comes from the
 * lifecycle and is handed on to prepare, which needs it to change the journal.
 */
function run(identity: FileOperationIdentity, commit = logBackup, prepare = prepareIn): { logId: number } {
  return lifecycle.execute(
    identity,
    fileOperationArtifactRecovery,
    (lease) => prepare(identity, lease),
    commit,
  )
}

/**
 * Gives the states in the order in which they were written. Sorting by time would not do, as
 * several events can fall into one millisecond.
 */
function listStates(operationId: string): unknown[] {
  const db = new DatabaseSync(journal.databasePath, { readOnly: true })
  const rows = db.prepare('SELECT state FROM events WHERE operation_id = ? ORDER BY id').all(operationId)
  db.close()
  return rows.map((row) => row.state)
}

/** Another process that runs the operation and stands still at the moment. */
async function startOther(
  identity: FileOperationIdentity,
  moment: 'prepared' | 'committed',
): Promise<SecondProcess> {
  // The callback has to block the whole thread, since a timer would let the operation run on.
  // Nobody wakes the shared memory, so the wait lasts until the process is killed or a minute has
  // passed. ready is called before it, or this side would wait in vain.
  const code = `
    import { DatabaseSync } from 'node:sqlite'
    import { runTestOperation } from './test/support/features/testOperations.ts'
    const { path, folder, identity, moment } = JSON.parse(process.env.WORK)
    runTestOperation(new DatabaseSync(path, { timeout: 5000 }), identity, folder, (reached) => {
      if (reached !== moment) return
      ready()
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 60_000)
    })`
  const work = { path: books.databasePath, folder: books.folder, identity, moment }
  const other = startSecondProcess(code, { WORK: JSON.stringify(work) })
  await other.ready
  return other
}

/**
 * Recovers with a handler for backup_create alone. The cast is needed because the parameter type
 * asks for more than this one kind.
 */
function recoverArtifacts() {
  const handler = fileOperationArtifactRecovery
  return lifecycle.recoverPending({ backup_create: handler } as Parameters<
    typeof lifecycle.recoverPending
  >[0])
}

test('an operation asked for again gives its first result, and refuses once its traces are gone', () => {
  const identity = identityOf()
  expect(run(identity)).toEqual({ logId: 1 })
  // The repeat gives the stored result without booking again, which the single log row and the
  // three states below prove.
  expect(run(identity)).toEqual({ logId: 1 })
  expect(countLogs()).toBe(1)
  expect(listStates(identity.operationId)).toEqual(['planned', 'running', 'succeeded'])
  expect(() => run({ ...identity, requestHash: 'b'.repeat(64) })).toThrow('operationId 已绑定其他请求')
  // Without its marker the books no longer show that the operation took place, while the journal
  // says it succeeded. Neither the old result nor a second run would be right, so the request is
  // refused.
  books.db.exec('DELETE FROM file_operation_commits')
  expect(() => run(identity)).toThrow('历史操作结果与当前数据不一致，禁止重复执行')
})

// Each row holds what fails, the expected message and the commit callback. All three book a row
// first, so that there is something to roll back.
test.each<[string, string, () => unknown]>([
  [
    'the bookings',
    'no right',
    () => {
      logBackup()
      throw new Error('no right')
    },
  ],
  [
    'a result without text',
    '文件操作结果必须可以序列化',
    () => {
      logBackup()
    },
  ],
  ['a deferred result', '文件操作提交回调不得返回 Promise', () => Promise.resolve(logBackup())],
])(
  'after a failure of %s neither rows nor files stay, and the request can be repeated',
  (_what, message, commit) => {
    const identity = identityOf()
    expect(() => run(identity, commit as typeof logBackup)).toThrow(message)
    expect(countLogs()).toBe(0)
    expect(readdirSync(books.folder).filter((name) => name.startsWith('operation-'))).toEqual([])
    expect(journal.requireRecord(identity.operationId)).toMatchObject({
      state: 'failed',
      compensation: 'completed',
      errorCode: 'OPERATION_FAILED',
    })
    // The traces still exist when the error arrives, so recovery_required is noted first. Failed
    // follows once they are undone.
    expect(listStates(identity.operationId)).toEqual(['planned', 'running', 'recovery_required', 'failed'])
    // The id is 1 again because the first booking was rolled back, and the same operation now
    // counts its second attempt.
    expect(run(identity)).toEqual({ logId: 1 })
    expect(journal.requireRecord(identity.operationId).attempt).toBe(2)
  },
)

test('bookings and marker are not committed when the files have changed meanwhile', () => {
  const identity = identityOf()
  const commit = () => {
    // At this point the package is already prepared, so the change falls between preparing and
    // committing.
    writeFileSync(join(books.folder, `operation-${identity.operationId}/result/package`), 'other')
    return logBackup()
  }
  // The files cannot be proved to be the operation's own any more, and that is what the user has to know.
  expect(() => run(identity, commit)).toThrow('产物内容已改变，禁止自动清理')
  expect(countLogs()).toBe(0)
  // Failed compensation keeps the operation among the unsettled ones, so it stays visible to a
  // person.
  expect(journal.requireRecord(identity.operationId)).toMatchObject({
    state: 'recovery_required',
    compensation: 'failed',
  })
})

test('an operation that fills the disk gives the room back, though its failure cannot be noted', () => {
  const identity = identityOf()
  const diskFull = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  const fillDisk = (_identity: FileOperationIdentity, lease: FileOperationLease) => {
    prepareIn(identity, lease)
    // Set only now, so that the change to running was still a real one. The next call, which would
    // note the failure, throws once. After that the real method is back and can record how the
    // clean-up ended.
    vi.spyOn(journal, 'transition').mockImplementationOnce(() => {
      throw new Error('database or disk is full')
    })
    throw diskFull
  }
  // The caller has to learn of the full disk, not of the journal's trouble in noting it.
  expect(() => run(identity, logBackup, fillDisk)).toThrow(diskFull)
  expect(existsSync(join(books.folder, `operation-${identity.operationId}`))).toBe(false)
  expect(journal.requireRecord(identity.operationId)).toMatchObject({ state: 'failed', errorCode: 'ENOSPC' })
})

// Each row holds the words for the title, the moment of the kill, the state after the recovery and
// the number of log rows that remain.
test.each<[string, 'committed' | 'prepared', FileOperationState, number]>([
  ['after its bookings were committed', 'committed', 'succeeded', 1],
  ['before its bookings were committed', 'prepared', 'failed', 0],
])('an operation killed %s is settled at the next start', async (_moment, moment, state, rows) => {
  const identity = identityOf()
  const other = await startOther(identity, moment)
  await other.kill()
  // A killed process cannot note its own end, so the journal still says running. Its lock went
  // with it, which lets the recovery begin.
  expect(journal.requireRecord(identity.operationId).state).toBe('running')
  expect(recoverArtifacts()).toEqual({ busy: false, recovered: 1, manual: 0 })
  expect(journal.requireRecord(identity.operationId)).toMatchObject({
    state,
    result: rows ? { logId: 1 } : null,
  })
  expect(countLogs()).toBe(rows)
  // The package stays only where its booking was committed.
  expect(existsSync(join(books.folder, `operation-${identity.operationId}/result/package`))).toBe(rows === 1)
  // Both cases answer 1, for different reasons: the committed operation gives its stored result,
  // while the failed one runs again and books the first row.
  expect(run(identity)).toEqual({ logId: 1 })
})

test('books that were copied just before they recorded a package leave it alone', () => {
  const identity = identityOf()
  const copy = createTemporaryFolder()
  run(identity, () => {
    // Copied from within the commit callback, so the copy holds a journal that says running and
    // books without the booking.
    cpSync(books.folder, copy, { recursive: true })
    return logBackup()
  })
  const copiedBooks = new DatabaseSync(join(copy, basename(books.databasePath)))
  // The copy finds no commit of its own and settles the operation. The package belongs to the
  // first books, which must still give their result afterwards.
  expect(recoverPendingFileOperations(copiedBooks)).toEqual({ busy: false, recovered: 1, manual: 0 })
  copiedBooks.close()
  expect(run(identity)).toEqual({ logId: 1 })
})

test('while another process runs a file operation, a second one is refused and leaves no trace', async () => {
  const other = await startOther(identityOf(), 'committed')
  const identity = identityOf()
  expect(() => run(identity)).toThrow('其他文件操作正在执行，请稍后重试')
  expect(recoverArtifacts()).toEqual({ busy: true, recovered: 0, manual: 0 })
  // The refusal comes before the plan, so the journal does not know this id at all.
  expect(journal.getRecoveryRecord(identity.operationId)).toBeUndefined()
  await other.kill()
  // The other process had committed row 1 before it was killed, so this one gets 2.
  expect(run(identity)).toEqual({ logId: 2 })
})

test('what no handler knows is left to a person', () => {
  const lease = journal.tryAcquire()!
  // Plain objects inherit a member of this name, so a careless lookup among the handlers would
  // find a function. The name is refused at planning already.
  const identity = identityOf({ kind: 'toString' as FileOperationIdentity['kind'] })
  expect(() => journal.plan(lease, identity)).toThrow('操作种类或请求摘要无效')
  // A well-formed name that no handler is registered for, so only the recovery can notice it.
  const { operationId } = journal.plan(lease, {
    ...identity,
    kind: 'archive_move' as FileOperationIdentity['kind'],
  })
  // A lease still held here would make the recovery report busy.
  lease.release()
  expect(recoverArtifacts()).toEqual({ busy: false, recovered: 0, manual: 1 })
  expect(journal.requireRecord(operationId).errorCode).toBe('UNKNOWN_OPERATION_KIND')
  recoverArtifacts()
  // Each recovery notes the unknown kind once more, hence the second recovery_required.
  expect(listStates(operationId)).toEqual(['planned', 'recovery_required', 'recovery_required'])
})

test('an operation whose files a person has taken away does not stay open for good', async () => {
  const identity = identityOf()
  const other = await startOther(identity, 'committed')
  await other.kill()
  const container = join(books.folder, `operation-${identity.operationId}`)
  // Takes away the package but leaves its folder standing.
  rmSync(join(container, 'result/package'), { recursive: true })
  // The person learns of it first. While the folder stands, files may still come back to it.
  for (const _start of [1, 2]) expect(recoverArtifacts()).toMatchObject({ recovered: 0, manual: 1 })
  rmSync(container, { recursive: true })
  // With the folder gone as well, nothing is left to wait for, and the operation counts as
  // settled.
  expect(recoverArtifacts()).toMatchObject({ recovered: 1, manual: 0 })
  expect(journal.listUnsettled()).toEqual([])
})

test('what a lost memory stick keeps open is told once, not at every start', () => {
  const identity = identityOf()
  const stick = join(books.folder, 'stick')
  const loseStick = ({ operationId }: FileOperationIdentity, lease: FileOperationLease) => {
    // Removes the whole target from within the staging callback, as if the stick were pulled out
    // halfway.
    prepareFileOperationArtifact(journal, lease, operationId, stick, () => rmSync(stick, { recursive: true }))
  }
  expect(() => run(identity, logBackup, loseStick)).toThrow('请接上它所在的磁盘')
  const told = listStates(identity.operationId)
  expect(told.at(-1)).toBe('recovery_required')
  expect(recoverArtifacts()).toMatchObject({ recovered: 0, manual: 1 })
  // No event was added, unlike for an unknown kind, although the operation is still counted as
  // manual.
  expect(listStates(identity.operationId)).toEqual(told)
})

test('a marker of another journal stops the recovery', async () => {
  const identity = identityOf()
  const other = await startOther(identity, 'committed')
  await other.kill()
  // The marker is there but names another journal. It proves neither that this operation was
  // committed nor that it was not, so nothing is undone and a person has to decide.
  books.db.exec(`UPDATE file_operation_commits SET journal_id = '3f2504e0-4f89-41d3-9a0c-0305e82c3301'`)
  expect(recoverArtifacts()).toEqual({ busy: false, recovered: 0, manual: 1 })
  expect(() => run(identity)).toThrow('文件操作提交标记不匹配')
})

test('callbacks that go on after their return are refused before anything is planned', () => {
  // Returns a promise, so its work could go on after the transaction around it has ended. Each
  // attempt below puts it in a different place.
  const later = async () => undefined
  const handler = fileOperationArtifactRecovery
  for (const attempt of [
    () => lifecycle.execute(identityOf(), handler, later, logBackup),
    () => lifecycle.execute(identityOf(), handler, () => undefined, later),
    () => lifecycle.execute(identityOf(), { ...handler, complete: later }, () => undefined, logBackup),
    () => lifecycle.executeReplacement(identityOf(), handler, later, () => books.db),
  ]) {
    expect(attempt).toThrow('审计事务不允许异步回调')
  }
  // The lifecycle runs a transaction of its own on this connection, and SQLite does not nest them.
  books.db.exec('BEGIN')
  expect(() => run(identityOf())).toThrow('文件操作生命周期不得嵌套在数据库事务中')
  books.db.exec('ROLLBACK')
  // Covers the four callbacks as well as the nested run: none of them got as far as a plan.
  expect(journal.list()).toEqual([])
})
