/*
 * Exports a small CSV file and checks what stands at the target and in the operation's container
 * afterwards. The file is already published when `commit` runs, so `failAfter` can change the disk
 * at that point and then throw, and compensation has to decide whether the file may be withdrawn.
 * `exportLog` reads the shared `target` when it is called, which lets a test point it elsewhere
 * first.
 */
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { fileOperationFileExportRecovery, prepareFileOperationFileExport } from './fileOperationFileExport.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import { FileOperationLifecycle } from './fileOperationLifecycle.ts'
import { recoverPendingFileOperations } from './fileOperationRecovery.ts'

const identity = identityOf({ kind: 'audit_log_export', ledgerId: null })

let books: ReturnType<typeof createOperationBooks>
let journal: FileOperationJournal
let target: string
let container: string
beforeEach(() => {
  books = createOperationBooks()
  journal = new FileOperationJournal(books.databasePath)
  target = join(books.folder, 'exports/操作日志.csv')
  container = join(books.folder, `exports/operation-${identity.operationId}`)
})
afterEach(() => {
  journal.close()
  books.remove()
})

function exportLog(commit: () => unknown = () => null): void {
  new FileOperationLifecycle(journal, books.db).execute(
    identity,
    fileOperationFileExportRecovery,
    (lease) => prepareFileOperationFileExport(journal, lease, identity.operationId, target, '编号\n1'),
    commit,
  )
}

/** Lets the operation fail after its file was published. */
const failAfter = (change: () => void) => () => {
  change()
  throw new Error('no right')
}

test('the file stands at its target once the books know of it', () => {
  // If the inner expectation failed, its error would take the place of "no right" and the outer
  // one would fail as well.
  expect(() => exportLog(failAfter(() => expect(readFileSync(target, 'utf8')).toBe('编号\n1')))).toThrow(
    'no right',
  )
  expect(readdirSync(join(books.folder, 'exports'))).toEqual([])
  exportLog()
  expect(readFileSync(target, 'utf8')).toBe('编号\n1')
  expect(journal.requireRecord(identity.operationId).completedSteps).toContain('export_published')
  // The target exists by now, so publishing again would fail with EEXIST; a quiet return means
  // that the finished export was only verified.
  exportLog()
  rmSync(target)
  expect(() => exportLog()).toThrow('历史操作结果与当前数据不一致，禁止重复执行')
})

test('books that were copied just before they recorded the export do not withdraw its file', () => {
  const copy = createTemporaryFolder()
  exportLog(() => {
    // The copied books lack the record of the export, while the copied plan still names the
    // original target by its absolute path. A withdrawal from the copy would therefore hit the
    // original file.
    cpSync(books.folder, copy, { recursive: true })
    return null
  })
  const copiedBooks = new DatabaseSync(join(copy, basename(books.databasePath)))
  expect(recoverPendingFileOperations(copiedBooks)).toEqual({ busy: false, recovered: 1, manual: 0 })
  copiedBooks.close()
  // Throws if the recovery of the copy has taken the file away, since `verify` needs it at the
  // target.
  exportLog()
})

test('an existing file is never replaced', () => {
  // Lies directly in the books folder, so the container is expected there too and not at the
  // shared `container` path.
  target = join(books.folder, 'notes.csv')
  writeFileSync(target, 'mine')
  expect(() => exportLog()).toThrow(expect.objectContaining({ code: 'EEXIST' }))
  expect(readFileSync(target, 'utf8')).toBe('mine')
  expect(journal.requireRecord(identity.operationId)).toMatchObject({ state: 'failed', errorCode: 'EEXIST' })
  expect(existsSync(join(books.folder, `operation-${identity.operationId}`))).toBe(false)
})

test('a withdrawal that was cut off is taken up again', () => {
  // Leaves the disk as `withdraw` does between its rename and its unlink. The file at "withdrawn"
  // is what leads compensation back into it.
  const parkTarget = () => renameSync(target, join(container, 'result/withdrawn'))
  expect(() => exportLog(failAfter(parkTarget))).toThrow('no right')
  expect(readdirSync(join(books.folder, 'exports'))).toEqual([])
})

test("another program's file at the target stays, also when it was put aside already", () => {
  const replaceTarget = () => {
    // Removing first makes the new file a separate one. Writing over the target would change the
    // exported file itself, as both names are hard links to it.
    rmSync(target)
    writeFileSync(target, 'mine')
  }
  expect(() => exportLog(failAfter(replaceTarget))).toThrow('no right')
  expect(readFileSync(target, 'utf8')).toBe('mine')
  expect(existsSync(container)).toBe(false)

  rmSync(target)
  // Here the other program's file is at "withdrawn" already. `withdraw` sees that it is not the
  // exported one, moves it back to the target and reports it.
  const parkReplacement = () => {
    replaceTarget()
    renameSync(target, join(container, 'result/withdrawn'))
  }
  expect(() => exportLog(failAfter(parkReplacement))).toThrow('导出目标已被其他文件替换，已保留原内容')
  expect(readFileSync(target, 'utf8')).toBe('mine')
  expect(existsSync(join(container, 'result/withdrawn'))).toBe(false)
})

test('a file that the user has edited is not withdrawn', () => {
  // The edit reaches the container's copy through the hard link, so `isSameFile` still holds. The
  // check of the artifact fails instead, before the target is renamed.
  expect(() => exportLog(failAfter(() => writeFileSync(target, 'edited')))).toThrow(
    '导出内容已改变，禁止自动撤回',
  )
  expect(readFileSync(target, 'utf8')).toBe('edited')
})
