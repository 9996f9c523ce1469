/*
 * Runs whole-database replacements against throwaway books on disk and checks what the journal,
 * the books and the attachments say afterwards. `importLedger` closes the shared connection `db`
 * before it switches the files, so later steps reach the books through `reopen`. A callback passed
 * to it can throw, copy folders or leave traces at the moments planned, prepared and switched,
 * which come in that order. Other tests write journal records by hand, or call `verify` and
 * `compensate` directly with plans of their own.
 */
import { cpSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { switchDatabaseFile } from '../../files/databaseSwitch/databaseFileSwitch.ts'
import { treeDigest } from '../../files/fileTree.ts'
import { recordFileOperationCommit } from './fileOperationCommit.ts'
import { type DatabaseRecoveryPlan, fileOperationDatabaseRecovery } from './fileOperationDatabaseRecovery.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import { type CommitCandidate, FileOperationLifecycle } from './fileOperationLifecycle.ts'
import { recoverPendingFileOperations } from './fileOperationRecovery.ts'

/**
 * Shared by repeated imports within a test, so a second call is a retry of the same operation. Its
 * operationId also names the asset folder and the generation of the switch.
 */
const identity = identityOf({ kind: 'backup_import' })

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let db: DatabaseSync
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  db = books.db
})
afterEach(() => {
  journal.close()
  // A run that stopped after closing the books may leave `db` closed, and closing a `DatabaseSync`
  // twice throws.
  if (db.isOpen) db.close()
  books.remove()
})

/**
 * Replaces the shared `db` when it is closed. After a switch the same path holds the new books, so
 * this is also how a test gets to see them.
 */
function reopen(): DatabaseSync {
  if (!db.isOpen) db = new DatabaseSync(books.databasePath)
  return db
}

/** Adds an operation-log row in a copy of the books and puts the copy in their place, with attachments. */
function importLedger(
  meddle: (moment: 'planned' | 'prepared' | 'switched') => void = () => undefined,
): unknown {
  const lifecycle = new FileOperationLifecycle(journal, reopen())
  const replace = (commitCandidate: CommitCandidate, lease: Parameters<typeof journal.plan>[0]) => {
    const candidatePath = join(books.folder, 'candidate.db')
    // A failed run leaves its candidate behind, and `VACUUM INTO` refuses a target that already
    // has content.
    rmSync(candidatePath, { force: true })
    db.prepare('VACUUM INTO ?').run(candidatePath)
    const preparedPath = join(books.folder, 'staged')
    mkdirSync(preparedPath, { recursive: true })
    writeFileSync(join(preparedPath, 'invoice.pdf'), 'invoice')
    // The digest is taken from the staged folder, while `assetPath` names the final place.
    // `verify` computes it again there, so the attachments must arrive unaltered.
    const plan: DatabaseRecoveryPlan = {
      targetPath: books.databasePath,
      assetPath: join(books.folder, 'import-assets', identity.operationId),
      assetDigest: treeDigest(preparedPath),
    }
    // Saved before the candidate changes: without a plan `compensate` returns at once and checks
    // nothing.
    journal.saveRecoveryPlan(lease, identity.operationId, plan)
    meddle('planned')

    const candidate = new DatabaseSync(candidatePath)
    // The transaction stays open until the marker is written too, so the log row and the marker
    // are committed together or not at all.
    candidate.exec(`BEGIN; INSERT INTO operation_logs (module, action) VALUES ('backup', 'import')`)
    commitCandidate(candidate, { ledgerId: 7 })
    candidate.exec('COMMIT')
    candidate.close()
    meddle('prepared')
    // An open connection would go on using the old file after the switch, or block its replacement
    // on Windows.
    db.close()
    switchDatabaseFile(candidatePath, books.databasePath, { preparedPath, generation: identity.operationId })
    meddle('switched')
  }
  return lifecycle.executeReplacement(identity, fileOperationDatabaseRecovery, replace, reopen)
}

const countLogs = () => reopen().prepare('SELECT count(*) AS count FROM operation_logs').get()!.count
const fail = () => {
  throw new Error('no space')
}

test('a replacement counts once the new books are in place', () => {
  // At this moment the row is committed in the candidate alone, so the live books still count 0.
  expect(() => importLedger((moment) => moment === 'prepared' && fail())).toThrow('no space')
  expect(countLogs()).toBe(0)
  expect(journal.requireRecord(identity.operationId)).toMatchObject({
    state: 'failed',
    compensation: 'completed',
  })

  // The books were replaced before the error came, so the import has happened.
  expect(importLedger((moment) => moment === 'switched' && fail())).toEqual({ ledgerId: 7 })
  // One row, not two: the second candidate was copied from books that never received the first
  // attempt's row.
  expect(countLogs()).toBe(1)
  // `fail` throws at whichever moment comes first, so a normal return proves that the stored
  // result is used and the replacement is not run again.
  expect(importLedger(fail)).toEqual({ ledgerId: 7 })

  // The changed attachment no longer matches `assetDigest`, so `verify` returns false and the
  // retry is refused instead of repeated.
  writeFileSync(join(books.folder, 'import-assets', identity.operationId, 'invoice.pdf'), 'changed')
  expect(() => importLedger()).toThrow('历史数据库替换结果不一致，禁止重复执行')
})

test('the first error reaches the user even when the rest cannot be settled', () => {
  const leaveTraces = () => {
    // Something at the recovery path makes `requireSettledTarget` throw, so compensation fails
    // after the import has already failed with its own error.
    mkdirSync(`${books.databasePath}.recovery`)
    fail()
  }
  expect(() => importLedger(leaveTraces)).toThrow('no space')
  expect(journal.requireRecord(identity.operationId)).toMatchObject({
    state: 'recovery_required',
    compensation: 'failed',
  })
  expect(recoverPendingFileOperations(db)).toMatchObject({ manual: 1 })
})

// Books copied at "prepared" lack the marker and the import counts as failed; those copied at
// "switched" contain it and the import counts as succeeded.
test.each([
  ['prepared', 'failed'],
  ['switched', 'succeeded'],
])('an import of other books, which were copied when it was %s, has %s in the copy', (moment, state) => {
  const copy = createTemporaryFolder()
  importLedger((reached) => {
    // Copying takes a while, and the journal was copied first.
    if (reached === 'planned') cpSync(journal.root, join(copy, basename(journal.root)), { recursive: true })
    // `force: false` keeps files that the copy already has. The journal therefore stays as it was
    // when planned, while the books come from the later moment.
    if (reached === moment) cpSync(books.folder, copy, { recursive: true, force: false })
  })
  // Whoever has moved them may have left a link.
  db.close()
  rmSync(books.folder, { recursive: true })
  // The old path now leads to the copy, yet `isOfOtherBooks` compares paths as text, so the plan's
  // target still differs from the copied books.
  symlinkSync(copy, books.folder)
  const copiedBooks = new DatabaseSync(join(copy, basename(books.databasePath)))
  const copiedJournal = new FileOperationJournal(copiedBooks.location()!)
  onTestFinished(() => {
    copiedJournal.close()
    copiedBooks.close()
  })
  expect(recoverPendingFileOperations(copiedBooks)).toEqual({ busy: false, recovered: 1, manual: 0 })
  expect(copiedJournal.requireRecord(identity.operationId).state).toBe(state)
})

// A plan without paths adds no name, parent and directory are joined to "operation-1", and a
// database plan is named by its `assetPath`, not its `targetPath`.
test.each<[object[], string]>([
  [[{}], ''],
  [[{ parent: '.', directory: 'operation-1' }, {}], '：operation-1'],
  [[{ targetPath: 'books', assetPath: 'assets' }], '：assets'],
])('no replacement while others are unsettled, whose folders are named: %j', (plans, folders) => {
  const lease = journal.tryAcquire()!
  for (const plan of plans) {
    const { operationId } = journal.plan(lease, identityOf())
    journal.saveRecoveryPlan(lease, operationId, plan)
    journal.transition(lease, operationId, 'recovery_required')
  }
  lease.release()
  // An Error object makes `toThrow` compare the whole message. A plain string would match a part
  // of it, and the case without folders would prove nothing.
  expect(() => importLedger()).toThrow(new Error(`存在尚未恢复完成的文件操作，禁止替换数据库${folders}`))
  expect(journal.getRecoveryRecord(identity.operationId)).toBeUndefined()
})

test.each(['missing', 'unreadable'])(
  'what was cut off on a %s memory stick bars only a restore that would lose its marker',
  (name) => {
    // A link to itself cannot be resolved, so looking below it fails in another way than looking
    // below a folder that is absent.
    symlinkSync(join(books.folder, 'unreadable'), join(books.folder, 'unreadable'), 'junction')
    const [lease, lost] = [journal.tryAcquire()!, identityOf()]
    journal.plan(lease, lost)
    const parent = join(books.folder, name, 'stick')
    journal.saveRecoveryPlan(lease, lost.operationId, { parent, directory: 'operation-1' })
    journal.transition(lease, lost.operationId, 'recovery_required')
    lease.release()
    const restore = () =>
      new FileOperationLifecycle(journal, reopen()).executeReplacement(
        identityOf({ kind: 'backup_restore' }),
        fileOperationDatabaseRecovery,
        () => undefined,
        reopen,
      )
    // The callback replaces nothing and commits no marker. Getting as far as this error shows that
    // the unsettled record did not bar the restore.
    expect(restore).toThrow('数据库替换未提交')

    const { journalId } = journal
    const { operationId, requestHash } = lost
    const marker = { operationId, journalId, requestHash, resultDigest: requestHash }
    // Now the books hold the lost operation's marker. An import starts from a copy of these books
    // and carries it along, so it passes; a restore would bring books without it and is refused.
    auditedTransaction(reopen(), () => recordFileOperationCommit(db, marker))
    importLedger()
    expect(restore).toThrow(
      `${join(parent, 'operation-1')}。请接上所在的磁盘；磁盘已丢失时，请重新建立上级文件夹`,
    )
  },
)

test('a marker outside the transaction of the candidate is refused', () => {
  const lifecycle = new FileOperationLifecycle(journal, db)
  // No transaction is open on `db`, so the marker would be committed by itself, apart from the
  // change it vouches for.
  const replace = (commitCandidate: CommitCandidate) => commitCandidate(db, {})
  expect(() =>
    lifecycle.executeReplacement(identity, fileOperationDatabaseRecovery, replace, reopen),
  ).toThrow('候选库标记必须与业务在同一事务提交')
})

// `compensate` checks the target before the attachments, so the last case keeps a valid target to
// get as far as the existing folder.
test.each<[string, (plan: Record<string, unknown>) => void]>([
  ['数据库恢复计划无效', (plan) => Object.assign(plan, { targetPath: 'books.db' })],
  ['数据库切换恢复点尚未收敛', () => mkdirSync(`${books.databasePath}.recovery`)],
  ['未提交导入仍存在附件，需人工确认', (plan) => Object.assign(plan, { assetPath: books.folder })],
])('an uncommitted replacement waits for a person: %s', (message, meddle) => {
  const lease = journal.tryAcquire()!
  const record = journal.plan(lease, identity)
  lease.release()
  // Spread into the record by hand rather than saved in the journal, so each spoiled value reaches
  // `compensate` as it is.
  const recoveryPlan: Record<string, unknown> = { targetPath: books.databasePath }
  meddle(recoveryPlan)
  const compensate = () =>
    fileOperationDatabaseRecovery.compensate({ ...record, recoveryPlan }, () => undefined)
  expect(compensate).toThrow(message)
})

test('damaged books do not pass', () => {
  const damagedPath = join(books.folder, 'damaged.db')
  db.prepare('VACUUM INTO ?').run(damagedPath)
  const damaged = readFileSync(damagedPath)
  // Overwrites bytes 4096 to 12287 and spares the start of the file with the SQLite header, so it
  // is still recognised as a database and the damage shows only when its content is read.
  writeFileSync(damagedPath, damaged.fill(1, 4096, 12288))
  const lease = journal.tryAcquire()!
  const record = { ...journal.plan(lease, identity), recoveryPlan: { targetPath: damagedPath } }
  lease.release()
  expect(() => fileOperationDatabaseRecovery.verify(record)).toThrow(/quick_check|malformed/)
})
