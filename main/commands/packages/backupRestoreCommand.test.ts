/*
 * Runs the restore of a whole-database snapshot against a real test installation. Before each test
 * one ledger is created and backed up, a snapshot is written, and a second ledger is added that
 * the snapshot lacks. The ledger names therefore tell which books are in place: the first alone
 * after a restore, both after a refusal. The cases cover success, an old recorded file, damaged
 * snapshots and missing rights.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import {
  backUp,
  editManifest,
  editPackageDatabase,
  type Installation,
  listValues,
  openInstallation,
  writeSnapshot,
} from '../../../test/support/features/installation.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../../database/schema.ts'
import { consumeEmbeddedCliState } from '../../runtime/embeddedCliState.ts'
import { measureFile } from '../../services/packages/packageFiles.ts'
import type { CommandContext } from '../framework/types.ts'
import { listBackupsCommand, validateBackupCommand } from './backupCommands.ts'
import { importBackupCommand } from './backupImportCommand.ts'
import { restoreBackupCommand } from './backupRestoreCommand.ts'

/**
 * Assigned anew before each test, so code outside the tests may read these only from within a
 * function.
 */
let books: Installation
let admin: CommandContext
let snapshot: ReturnType<typeof writeSnapshot>

beforeEach(async () => {
  books = openInstallation()
  admin = books.admin
  // This backup becomes record 1, which the last test names as a backup of a single ledger.
  await backUp(admin, await createTestLedger(admin, { name: '早先' }))
  snapshot = writeSnapshot(admin)
  // Made after the snapshot, so its name must vanish with a restore and stay after a failed one.
  await createTestLedger(admin, { name: '后来' })
})

test('a snapshot takes the place of all books, without its sessions and markers', async () => {
  const eventsFile = join(books.folder, 'events')
  // The events go to a file inside the test folder, where the order of the steps can be read back.
  // The stub is undone even if the test fails.
  vi.stubEnv('ZELKACC_E2E_EVENTS_FILE', eventsFile)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { operationId, ...result } = await runCommand(admin, restoreBackupCommand, snapshot)

  expect(result).toEqual({ restartRequired: true, backupPath: snapshot.backupPath })
  expect(listValues('SELECT name FROM ledgers')).toEqual(['早先'])
  // The setup has already run a backup of its own, yet the one marker left is that of the restore.
  expect(listValues('SELECT operation_id FROM file_operation_commits')).toEqual([operationId])
  expect(listValues("SELECT target_id FROM operation_logs WHERE action = 'restore'")).toEqual([operationId])
  // The snapshot replaces the settings too, so this value is present because the restore writes it
  // into the new database.
  expect(listValues("SELECT value FROM system_settings WHERE key = 'backup_restore_last_dir'")).toEqual([
    books.folder,
  ])
  // The same admin context worked a moment ago. The restored books hold no session for it, so it
  // has to sign in again.
  expect((await listBackupsCommand(admin)).error?.code).toBe('UNAUTHORIZED')
  expect(consumeEmbeddedCliState().relaunchRequested).toBe(true)
  // The request is logged inside the replacement and the relaunch after it, so this order also
  // shows that the replacement had returned in between.
  expect(readFileSync(eventsFile, 'utf8').match(/backup\.restore[\w.-]+/g)).toEqual([
    'backup.restore.requested',
    'backup.restore.relaunch-requested',
  ])
})

test('a recorded file from before the schema versions is validated and restored, never imported', async () => {
  const backupPath = join(books.folder, 'old.db')
  const old = new DatabaseSync(backupPath)
  createCurrentSchema(old, 2)
  old.exec("INSERT INTO ledgers (name, start_period, current_period) VALUES ('旧版', '2019-01', '2019-01')")
  old.close()
  // Measured before the restore and compared at the end, which shows that the backup file itself
  // was not migrated or changed.
  const { checksum } = measureFile(backupPath)
  // The row sets no package_type and no manifest_path. Restore accepts that, as it refuses only
  // ledger_backup, while import demands exactly that type.
  admin.db
    .prepare('INSERT INTO backup_packages (id, ledger_id, backup_path, checksum) VALUES (9, 1, ?, ?)')
    .run(backupPath, checksum)

  expect(await runCommand(admin, validateBackupCommand, { backupId: 9 })).toMatchObject({ valid: true })
  expect((await importBackupCommand(admin, { backupId: 9 })).error?.message).toBe(
    '历史整库备份不支持导入为新账套',
  )
  // The ID is sent as text here and as a number above; both have to find record 9.
  await runCommand(admin, restoreBackupCommand, { backupId: '9' })
  expect(listValues('SELECT name FROM ledgers')).toEqual(['旧版'])
  expect(measureFile(backupPath).checksum).toBe(checksum)
})

// Each damage is a function because the table is built before any snapshot exists. The text is the
// part of the error that has to appear.
test.each<[string, () => void]>([
  ['备份载荷必须是独立数据库文件，不允许旁置日志', () => writeFileSync(`${snapshot.backupPath}-journal`, '')],
  ['备份文件校验失败', () => editManifest(snapshot, { checksum: '0' })],
  ['备份清单与备份文件不一致', () => editManifest(snapshot, { fileSize: 1 })],
  ['账套备份不支持整库恢复', () => editManifest(snapshot, { packageType: 'ledger_backup' })],
  [
    `不支持的数据库版本 ${CURRENT_SCHEMA_VERSION + 1}`,
    () => editPackageDatabase(snapshot, `PRAGMA user_version = ${CURRENT_SCHEMA_VERSION + 1}`),
  ],
  [
    '数据库 schema 对象数量与当前版本不一致',
    () =>
      editPackageDatabase(snapshot, 'CREATE TRIGGER sqlitex AFTER INSERT ON vouchers BEGIN SELECT 1; END'),
  ],
  [
    '恢复载荷不能是空白数据库',
    () => {
      // Checksum and size are written afresh for the empty file. Without that the case would stop
      // at the checksum and not reach the check for a blank database.
      writeFileSync(snapshot.backupPath, '')
      editManifest(snapshot, measureFile(snapshot.backupPath))
    },
  ],
])('the books stay, and stay open, after %s', async (reason, damage) => {
  damage()
  const { error } = await restoreBackupCommand(admin, snapshot)
  // A failure within the replacement carries its cause in details.reason, one from the validation
  // before it only in the message.
  expect(error?.details?.reason ?? error?.message).toContain(reason)
  // Creating a ledger needs an open database, so this shows that the books still accept writes
  // after the refusal.
  await createTestLedger(admin, { name: '再后来' })
  expect(listValues('SELECT name FROM ledgers')).toEqual(['早先', '后来', '再后来'])
})

test('only an administrator restores, and no backup of one ledger', async () => {
  // The right to ledger settings is not enough, since the command asks for an administrator before
  // it reads the payload.
  const manager = books.signIn({ permissions: { ledger_settings: true } })
  expect((await restoreBackupCommand(manager, snapshot)).error?.code).toBe('FORBIDDEN')
  expect((await restoreBackupCommand(admin, { backupId: 1 })).error).toMatchObject({
    code: 'VALIDATION_ERROR',
    details: { backupId: 1, packageType: 'ledger_backup' },
  })
})
