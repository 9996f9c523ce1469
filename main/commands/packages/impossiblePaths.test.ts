/*
 * Sends paths that the file system cannot hold to the export, backup and delete commands and looks
 * at what remains. New requests must fail before a plan is stored or a folder made. Operations
 * already in the journal with such a path must be settled by the recovery. On Linux, further tests
 * use paths that fit at first and grow too long only through names added during the work. A second
 * journal on the same database serves to read the recorded state.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { type Installation, openInstallation } from '../../../test/support/features/installation.ts'
import { identityOf } from '../../../test/support/features/operationBooks.ts'
import { treeDigest } from '../../files/fileTree.ts'
import { FileOperationJournal } from '../../services/operations/fileOperationJournal.ts'
import { recoverPendingFileOperations } from '../../services/operations/fileOperationRecovery.ts'
import type { Command } from '../framework/types.ts'
import { exportAuditLogsCommand } from '../logs/auditLogCommands.ts'
import { deleteArchiveCommand, exportArchiveCommand } from './archiveCommands.ts'
import { createBackupCommand } from './backupCommands.ts'

/** Linux counts the bytes of a name, the others its characters. */
const LONG_NAME = '长'.repeat(process.platform === 'linux' ? 90 : 256)

/**
 * Both are opened afresh for each test, and the journal reads the same database file that the
 * commands write to.
 */
let books: Installation
let journal: FileOperationJournal

beforeEach(async () => {
  books = openInstallation()
  await createTestLedger(books.admin, { name: '甲' })
  journal = new FileOperationJournal(books.databasePath)
  onTestFinished(() => journal.close())
  // An ordinary file, needed for the case that uses its name as if it were a folder.
  writeFileSync(join(books.folder, 'file'), '')
})

/**
 * Holds the fields of the backup and archive commands; the first test adds filePath, so one
 * payload serves every command in its table.
 */
const packing = (directoryPath: string) => ({ ledgerId: 1, fiscalYear: '2026', directoryPath })

// A name may have 255 units. On Linux 90 characters of 3 bytes each make 270 bytes, elsewhere 256
// characters are one too many. The last case has only short names, but 1100 times 4 characters
// make 4400 for the path as a whole.
test.each<[string, Command, string, string]>([
  ['a long file name', exportAuditLogsCommand, LONG_NAME, '名称太长'],
  ['a long file name in a new folder', exportAuditLogsCommand, `new/${LONG_NAME}`, '名称太长'],
  ['a NUL in a file name', exportAuditLogsCommand, 'a\0.csv', '空字符'],
  ['a file named as a folder', exportAuditLogsCommand, 'file/', '不是文件夹'],
  ['a long name between new folders', createBackupCommand, `new/${LONG_NAME}/new`, '名称太长'],
  ['a NUL in a folder name', createBackupCommand, 'new/a\0', '空字符'],
  ['a long path of short names', exportArchiveCommand, 'new/'.repeat(1100), '名称太长'],
])('%s is refused before anything is planned or made', async (_what, command, name, reason) => {
  const path = join(books.folder, name)
  // Taken before the command, so that the comparison at the end also notices a folder such as new
  // that was made and left behind.
  const names = readdirSync(books.folder)
  const operationId = randomUUID()
  const { error } = await command(books.admin, { ...packing(path), filePath: path, operationId })
  expect(error).toMatchObject({
    code: 'FILE_OPERATION_FAILED',
    details: { state: 'failed', compensation: 'completed', reason: expect.stringContaining(reason) },
  })
  // The operation is in the journal as failed, but its plan is empty: the path was refused before
  // there was anything to take back.
  expect(journal.requireRecord(operationId).recoveryPlan).toEqual({})
  expect(readdirSync(books.folder)).toEqual(names)
})

// These records are written by hand, since a new request with such a path is refused before it
// gets this far.
test.each([
  { kind: 'audit_log_export', folder: '', file: LONG_NAME },
  { kind: 'audit_log_export', folder: '', file: 'file/' },
  { kind: 'backup_create', folder: LONG_NAME, file: '' },
  { kind: 'archive_export', folder: 'a\0', file: '' },
] as const)(
  'an earlier $kind to an impossible name is settled at the next start',
  ({ kind, folder, file }) => {
    const lease = journal.tryAcquire()!
    const { operationId } = journal.plan(lease, identityOf({ kind }))
    // The directory carries the operation ID and the owner is a random value, which is also
    // written to the .owner file when there is a folder to hold it.
    const [parent, directory, owner] = [join(books.folder, folder), `operation-${operationId}`, randomUUID()]
    const result = join(parent, directory, 'result')
    // With a bad file name the working folder itself can exist, so it is made with its marker and
    // result. With a bad folder name nothing can be created below it, and the plan alone remains.
    if (file) {
      mkdirSync(result, { recursive: true })
      writeFileSync(join(parent, directory, '.owner'), owner)
      writeFileSync(join(result, 'export'), 'id')
    }
    // The digest goes into the plan only where a result was made, as the other cases have no files
    // to compute it from.
    journal.saveRecoveryPlan(lease, operationId, {
      artifactVersion: 1,
      parent,
      directory,
      owner,
      exportTarget: join(parent, file),
      ...(file && { digest: treeDigest(result) }),
    })
    // Puts the record in the state of an operation whose undoing failed. The lease is given back
    // afterwards, so that the recovery can take it.
    journal.transition(lease, operationId, 'recovery_required', { compensation: 'failed' })
    lease.release()
    // The recovery has to finish the operation by itself, with nothing left for manual work and no
    // working folder on disk.
    expect(recoverPendingFileOperations(books.admin.db)).toMatchObject({ recovered: 1, manual: 0 })
    expect(existsSync(join(parent, directory))).toBe(false)
  },
)

/** A folder whose path is so many bytes short of the longest that Linux takes. */
function folderWithRoom(roomBytes: number): string {
  // A Linux path has at most 4095 bytes without its closing NUL. The slash added by join is the
  // reason for the later minus 1, so the result is exactly 4095 - roomBytes long.
  const bytes = 4095 - roomBytes - Buffer.byteLength(books.folder)
  // Turns every hundredth d into a slash and so keeps the length: 250 letters become names of 99,
  // 99 and 50. The lookahead prevents a slash at the very end.
  return join(books.folder, 'd'.repeat(bytes - 1).replace(/(d{99})d(?=d)/g, '$1/'))
}

test.runIf(process.platform === 'linux')('a path that only grows too long leaves nothing open', async () => {
  // Two amounts of room, so that the path becomes too long at different points of the export.
  // Either way the journal must show nothing unsettled.
  for (const roomBytes of [50, 70]) {
    const path = folderWithRoom(roomBytes)
    expect((await exportArchiveCommand(books.admin, packing(path))).status).toBe('error')
    expect(journal.listUnsettled()).toEqual([])
  }
  // Room for the file, but not for taking it back.
  const filePath = join(folderWithRoom(62), 'a')
  // The file path takes 2 of the 62 bytes, for the slash and the name, which leaves 60.
  expect((await exportAuditLogsCommand(books.admin, { filePath })).error?.details?.state).toBe('failed')
  // An archive lies deeper while it is deleted.
  const old = await runCommand(books.admin, exportArchiveCommand, packing(folderWithRoom(125)))
  await runCommand(books.admin, exportArchiveCommand, packing(books.folder))
  const { exportId } = old
  // With 125 bytes of room the export succeeds, but the deeper place used for deleting does not
  // fit. The deletion must fail with the archive still where it was.
  expect((await deleteArchiveCommand(books.admin, { exportId })).error?.details?.reason).toContain('名称太长')
  expect(existsSync(old.manifestPath)).toBe(true)
  expect(journal.listUnsettled()).toEqual([])
})
