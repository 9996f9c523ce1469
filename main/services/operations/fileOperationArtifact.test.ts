/*
 * Prepares a small package in an operation's container, brings the disk into the state that an
 * interruption or somebody's meddling would leave, and runs the clean-up on real files. Books,
 * journal, lease and a running operation are made afresh for each test; the helpers read these
 * shared variables and so work only inside one. The usual path is to prepare, disturb, recover,
 * and then compare the folder with the journal's record.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import {
  assertFileOperationArtifactOwner,
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from './fileOperationArtifact.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import type { FileOperationLease } from './fileOperationLease.ts'
import { reconcile } from './fileOperationReconciliation.ts'
import { recoverPendingFileOperations } from './fileOperationRecovery.ts'

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let lease: FileOperationLease
let id: string
let parent: string
let container: string
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  lease = journal.tryAcquire()!
  id = journal.plan(lease, identityOf()).operationId
  journal.transition(lease, id, 'running')
  // Not made here, since prepare has to make it. The level `chosen` above it gives the tests a
  // folder that they can move away or replace with a link.
  parent = join(books.folder, 'chosen/backups')
  container = join(parent, `operation-${id}`)
})
afterEach(() => {
  lease.release()
  journal.close()
  books.remove()
})

const inContainer = (path: string) => join(container, path)

function prepare(write = writePackage): string {
  return prepareFileOperationArtifact(journal, lease, id, parent, write)
}

function writePackage(staging: string): void {
  mkdirSync(join(staging, 'package/empty'), { recursive: true })
  writeFileSync(join(staging, 'package/books.db'), 'books')
  writeFileSync(join(staging, 'manifest.json'), '{}')
}

/**
 * Reads the record anew at each call, so a second recovery starts from what the first one stored.
 */
const recover = () =>
  reconcile({ journal, db: books.db }, lease, journal.requireRecord(id), fileOperationArtifactRecovery)

test('published files are whole until somebody changes them', () => {
  const result = prepare()
  expect(readFileSync(join(result, 'package/books.db'), 'utf8')).toBe('books')
  expect(readdirSync(container)).toEqual(['.owner', 'result'])
  const record = journal.requireRecord(id)
  expect(record.completedSteps).toEqual(['files_staged', 'files_published'])
  assertFileOperationArtifactOwner(record)
  expect(fileOperationArtifactRecovery.verify(record)).toBe(true)
  // `[]` is as long as the `{}` it replaces, so the size would not give the change away; only the
  // content does.
  writeFileSync(join(result, 'manifest.json'), '[]')
  expect(fileOperationArtifactRecovery.verify(record)).toBe(false)
  writeFileSync(inContainer('.owner'), 'somebody')
  expect(() => assertFileOperationArtifactOwner(record)).toThrow('产物目录归属不匹配')
  const foreign = { ...record, recoveryPlan: { ...record.recoveryPlan, directory: 'operation-other' } }
  expect(() => fileOperationArtifactRecovery.verify(foreign)).toThrow('文件操作恢复计划无效')
})

const setFinalizing = () =>
  journal.saveRecoveryPlan(lease, id, { ...journal.requireRecord(id).recoveryPlan, cleanupFinalizing: true })

// Each case takes a published package back to what an interruption at that moment would leave. A
// container that is empty or holds only an empty marker counts as bare and goes without an
// ownership check; once the marker has its text, the contents are compared first. The stored
// inventory applies to `staging` as well as `result`, and files that it lists but that are gone,
// such as those in `package`, count as no change.
test.each<[string, () => void]>([
  ['before the container was made', () => rmSync(container, { recursive: true })],
  [
    'before the container had a marker',
    () => {
      for (const name of readdirSync(container)) rmSync(inContainer(name), { recursive: true })
    },
  ],
  [
    'before the marker had its text',
    () => {
      rmSync(inContainer('result'), { recursive: true })
      writeFileSync(inContainer('.owner'), '')
    },
  ],
  ['before the files were published', () => renameSync(inContainer('result'), inContainer('staging'))],
  ['before the books were changed', () => undefined],
  ['while the files were removed', () => rmSync(inContainer('result/package'), { recursive: true })],
  [
    'before the marker was removed',
    () => {
      rmSync(inContainer('result'), { recursive: true })
      setFinalizing()
    },
  ],
  [
    'before the empty container was removed',
    () => {
      for (const name of readdirSync(container)) rmSync(inContainer(name), { recursive: true })
      setFinalizing()
    },
  ],
])('an operation that ended %s leaves nothing behind', (_moment, cutOff) => {
  prepare()
  cutOff()
  recover()
  expect(readdirSync(parent)).toEqual([])
  expect(journal.requireRecord(id)).toMatchObject({
    state: 'failed',
    compensation: 'completed',
    errorCode: 'INTERRUPTED',
  })
  recover()
})

test('books that were copied while a package was written leave the finished package alone', () => {
  const copy = createTemporaryFolder()
  // The copy is taken after the plan was stored but before its digest. Its record names the same
  // parent as the original, so a recovery from the copy meets the original's container; a `result`
  // without a stored digest tells it that the original went on to publish.
  prepare((staging) => {
    writePackage(staging)
    cpSync(books.folder, copy, { recursive: true })
  })
  const copiedBooks = new DatabaseSync(join(copy, basename(books.databasePath)))
  expect(recoverPendingFileOperations(copiedBooks)).toEqual({ busy: false, recovered: 1, manual: 0 })
  copiedBooks.close()
  expect(fileOperationArtifactRecovery.verify(journal.requireRecord(id))).toBe(true)
})

test('what lies on a memory stick is removed once the stick is back', () => {
  const [stick, pulled] = [join(books.folder, 'chosen'), join(books.folder, 'pulled')]
  prepare()
  // Moving `chosen` takes the parent away too, which reads as a disk out of reach and not as a
  // container that was removed. Once the compensation is completed, as at the end of this test, a
  // missing parent is no error any more.
  renameSync(stick, pulled)
  expect(recover).toThrow('请接上它所在的磁盘')
  expect(journal.requireRecord(id).state).toBe('recovery_required')
  renameSync(pulled, stick)
  recover()
  expect(readdirSync(parent)).toEqual([])
  renameSync(stick, pulled)
  recover()
  expect(journal.requireRecord(id).state).toBe('failed')
})

// Both writers fail before a fingerprint is stored, so the clean-up has nothing to compare and
// takes whatever lies in `staging`.
test.each<[string, (staging: string) => void]>([
  ['EISDIR', (staging) => writeFileSync(staging, '')],
  ['不安全的相对路径名称', (staging) => writeFileSync(join(staging, '2026:01?'), '')],
])('files that were still being written are removed after %s', (message, fail) => {
  const write = (staging: string) => {
    writePackage(staging)
    fail(staging)
  }
  expect(() => prepare(write)).toThrow(message)
  recover()
  expect(readdirSync(parent)).toEqual([])
})

// An extra file at the top fails because its first path segment is neither `staging` nor `result`;
// inside `result` it fails because the inventory has no entry for it.
test.each<[string, () => void]>([
  ['产物目录归属不匹配', () => writeFileSync(inContainer('.owner'), 'somebody')],
  ['产物目录出现非本操作文件，禁止清理', () => writeFileSync(inContainer('notes.txt'), '')],
  ['产物内容已改变，禁止自动清理', () => writeFileSync(inContainer('result/notes.txt'), '')],
  ['产物内容已改变，禁止自动清理', () => writeFileSync(inContainer('result/manifest.json'), '[]')],
  ['产物包含链接', () => symlinkSync(journal.root, inContainer('result/link'), 'junction')],
])('a clean-up stops with %s and removes nothing', (message, meddle) => {
  prepare()
  meddle()
  const before = readdirSync(container, { recursive: true })
  expect(recover).toThrow(message)
  expect(readdirSync(container, { recursive: true })).toEqual(before)
  expect(journal.requireRecord(id)).toMatchObject({ state: 'recovery_required', compensation: 'failed' })
})

// The link is found before ensureDirectory runs and before the plan is saved. Hence `real/backups`
// is missing, the plan stays empty, and the recovery has nothing to undo.
test('a folder behind a link is refused before anything is planned or made', () => {
  mkdirSync(join(books.folder, 'real'))
  symlinkSync(join(books.folder, 'real'), join(books.folder, 'chosen'), 'junction')
  expect(() => prepare()).toThrow('路径中不能有链接')
  expect(existsSync(join(books.folder, 'real/backups'))).toBe(false)
  recover()
  expect(journal.requireRecord(id)).toMatchObject({ state: 'failed', recoveryPlan: {} })
})

// An async function is refused before it runs; a plain function that returns a promise shows
// itself only by its result, after it was called.
test.each<[string, (staging: string) => unknown]>([
  ['审计事务不允许异步回调', async () => undefined],
  ['产物写入回调不得返回 Promise', () => Promise.resolve()],
])('a writer is refused with %s', (message, write) => {
  expect(() => prepare(write as typeof writePackage)).toThrow(message)
})
