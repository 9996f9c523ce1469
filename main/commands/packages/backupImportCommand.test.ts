/*
 * Tests importing a backup package as a new ledger, against real files and databases. Each test
 * starts with a fresh installation holding one ledger and one voucher, backs it up, often alters
 * the package or the surroundings, and then runs the import command. The checks cover what comes
 * across, who may import, and what remains after a refusal or a failure. Some tests open a second
 * installation or a second process to stand for another machine or program.
 */
import { randomUUID } from 'node:crypto'
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { watchFileChanges } from '../../../test/support/diskCrash.ts'
import {
  addAttachment,
  addWallpaper,
  backUp,
  editManifest,
  editPackageDatabase,
  type Installation,
  listValues,
  openInstallation,
  rewriteAsOlderRelease,
} from '../../../test/support/features/installation.ts'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { closeDatabase } from '../../database/connection.ts'
import { listImportStaging } from '../../files/databaseSwitch/importStaging.ts'
import { switchLockPath } from '../../files/databaseSwitch/switchLock.ts'
import { issueSession, resolveSessionActor } from '../../security/sessionAuthority.ts'
import { deleteLedger } from '../../services/ledgers/ledgerDeletion.ts'
import { appendOperationLog } from '../../services/logs/appendOperationLog.ts'
import { writeSystemSetting } from '../../services/settings/systemSettings.ts'
import { listUserPreferences, updateUserPreferences } from '../../services/settings/userPreferences.ts'
import type { CommandContext } from '../framework/types.ts'
import { deleteLedgerCommand } from '../ledgers/ledgerCommands.ts'
import { listBackupsCommand } from './backupCommands.ts'
import { importBackupCommand } from './backupImportCommand.ts'

/**
 * Replaced before each test, so ids start afresh: the ledger made in the setup is 1, and the first
 * import normally becomes 2.
 */
let books: Installation
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  books = openInstallation()
  admin = books.admin
  ledgerId = await createTestLedger(admin, { name: '华东贸易' })
  await saveTestVoucher(admin, ledgerId)
})

/**
 * Gives undefined when the key has no row, which tells a missing setting from one with a value.
 */
const readSetting = (key: string) => listValues(`SELECT value FROM system_settings WHERE key = '${key}'`)[0]

test('each import makes a ledger of a free name, once for its operation', async () => {
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  // The id is sent as a string here and as a number in other tests; both forms are accepted.
  const request = { backupId: `${backupId}`, operationId: randomUUID() }
  const first = await runCommand(admin, importBackupCommand, request)
  expect(first).toEqual({
    importedLedgerId: 2,
    importedLedgerName: '华东贸易（导入）',
    operationId: request.operationId,
  })
  // Repeating the operation id answers with the first result and makes no further ledger. The next
  // import has no operation id, so it counts as new and gets the suffix 导入2.
  expect(await runCommand(admin, importBackupCommand, request)).toEqual(first)
  await runCommand(admin, importBackupCommand, { packagePath: dirname(packagePath) })

  expect(listValues('SELECT name FROM ledgers')).toEqual([
    '华东贸易',
    '华东贸易（导入）',
    '华东贸易（导入2）',
  ])
  // Just the import by id knows its catalog row; the one by path logs null.
  expect(
    listValues("SELECT details_json ->> 'sourceBackupId' FROM operation_logs WHERE action = 'import'"),
  ).toEqual([backupId, null])
  // The folder remembered is the parent of the chosen one. The last import chose
  // `dirname(packagePath)`, hence the double `dirname`.
  expect(readSetting('backup_import_last_dir')).toBe(dirname(dirname(packagePath)))
})

test('what a file manager has left in a package bars no import, and stays behind', async () => {
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' })
  const { packagePath } = await backUp(admin, ledgerId)
  // `Thumbs.db` has a database's extension, yet must not count as a second database file in the
  // package.
  for (const name of ['Thumbs.db', '.DS_Store', 'electronic-vouchers/Thumbs.db'])
    writeFileSync(join(packagePath, name), 'view')
  await runCommand(admin, importBackupCommand, { packagePath })
  const assets = join(dirname(books.databasePath), 'import-assets')
  // The attachment folder also held a `Thumbs.db`, so finding `a.pdf` alone shows that strays are
  // not copied along.
  expect(readdirSync(join(assets, readdirSync(assets)[0]!, 'ledger-2'))).toEqual(['a.pdf'])
})

test('new ids follow the last that were handed out, whatever the package’s are', async () => {
  const backup = await backUp(admin, ledgerId)
  // 9223372036854775807 is the largest integer SQLite can store. If the import kept it as an id,
  // no higher one could follow.
  editPackageDatabase(
    backup,
    `UPDATE vouchers SET id = 9223372036854775807, emergency_reversal_by = 99;
     UPDATE voucher_entries SET voucher_id = 9223372036854775807`,
  )
  // Uses up ledger id 2 and voucher id 2 before the deletion. The import must then take 3 for
  // both, although 2 is free again.
  const deletedId = await createTestLedger(admin)
  await saveTestVoucher(admin, deletedId)
  deleteLedger(admin.db, deletedId)

  expect(await runCommand(admin, importBackupCommand, { backupId: backup.backupId })).toMatchObject({
    importedLedgerId: 3,
  })
  // Two entries belong to each voucher: the original's to voucher 1, the imported ones to voucher
  // 3.
  expect(listValues('SELECT voucher_id FROM voucher_entries')).toEqual([1, 1, 3, 3])
  // A user who reversed a posting may have been deleted since.
  expect(listValues('SELECT emergency_reversal_by FROM vouchers WHERE id = 3')).toEqual([null])
})

test('an administrator’s import brings users without rights, settings and preferences', async () => {
  const wang = books.signIn({ username: 'wang', isAdmin: true })
  books.signIn({ username: 'li', isAdmin: true, ledgerIds: [ledgerId] })
  updateUserPreferences(admin.db, wang.actor!.id, {
    default_ledger_id: '1',
    default_home_tab: 'voucher-list',
  })
  // A setting that holds a user id. The id means nothing in another installation, so the import
  // has to translate it by way of the username.
  writeSystemSetting(admin.db, 'last_login_user_id', `${wang.actor!.id}`)
  writeSystemSetting(admin.db, 'allow_same_maker_auditor', '1')
  const { packagePath } = await backUp(admin, ledgerId)

  // From here on `listValues` and `readSetting` show this second installation, which has its own
  // `wang` but no `li`.
  const here = openInstallation()
  const [zhao, localWang] = ['zhao', 'wang'].map((username) => here.signIn({ username }).actor!.id) as [
    number,
    number,
  ]
  for (const id of [zhao, localWang])
    updateUserPreferences(here.admin.db, id, { default_ledger_id: '7', own: 'x' })
  writeSystemSetting(here.admin.db, 'default_voucher_word', '转')
  await runCommand(here.admin, importBackupCommand, { packagePath })

  const { db } = here.admin
  // `zhao` is not in the package: the `own` preference goes, but `default_ledger_id` stays, since
  // it names a ledger of this installation. `wang` likewise keeps 7 rather than the package's 1,
  // and gains the home tab.
  expect(listUserPreferences(db, zhao)).toEqual({ default_ledger_id: '7' })
  expect(listUserPreferences(db, localWang)).toEqual({
    default_ledger_id: '7',
    default_home_tab: 'voucher-list',
  })
  // The last login now points to the local `wang`. The voucher word is gone because the package
  // has none: settings are replaced, not merged.
  expect(['last_login_user_id', 'allow_same_maker_auditor', 'default_voucher_word'].map(readSetting)).toEqual(
    [`${localWang}`, '1', undefined],
  )
  expect(listValues('SELECT username FROM users WHERE is_admin')).toEqual(['admin', 'chief'])
  // `toMatchObject` also compares array lengths, so `li` holds the sole grant. The user arrives
  // with a password hash and the ledger, but with empty permissions and no longer as an
  // administrator.
  expect(db.prepare('SELECT * FROM users JOIN user_ledger_permissions ON user_id = id').all()).toMatchObject([
    { username: 'li', permissions: '{}', password_hash: expect.stringMatching(/^scrypt\$/), ledger_id: 1 },
  ])
})

test('the remembered folders stay as this machine has them', async () => {
  for (const key of ['report_export_last_dir', 'backup_last_dir'])
    writeSystemSetting(admin.db, key, 'Z:\\报表')
  for (const { actor } of [admin, books.signIn({ username: 'wang' })])
    updateUserPreferences(admin.db, actor!.id, { tax_template_export_last_dir: 'Z:\\税务' })
  const { packagePath } = await backUp(admin, ledgerId)

  const here = openInstallation()
  writeSystemSetting(here.admin.db, 'report_export_last_dir', 'reports')
  writeSystemSetting(here.admin.db, 'book_query_export_last_dir', 'books')
  updateUserPreferences(here.admin.db, here.admin.actor!.id, { tax_template_export_last_dir: 'taxes' })
  await runCommand(here.admin, importBackupCommand, { packagePath })

  // Sorted by key, the values belong to `backup_import_last_dir`, `book_query_export_last_dir` and
  // `report_export_last_dir`. The import wrote the first; the other two are local, and no `Z:`
  // path came along.
  expect(listValues("SELECT value FROM system_settings WHERE key LIKE '%dir' ORDER BY key")).toEqual([
    dirname(packagePath),
    'books',
    'reports',
  ])
  expect(listValues('SELECT value FROM user_preferences')).toEqual(['taxes'])
})

test('a backup opens its ledger to nobody without a grant, wherever it is found', async () => {
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  const copyPath = join(books.folder, 'copy')
  cpSync(packagePath, copyPath, { recursive: true })
  // Has the general right to ledger settings but no grant for this ledger, so the refusals below
  // come from the missing grant.
  const manager = books.signIn({ permissions: { ledger_settings: true } })
  // The log may have come with an imported package, and say anything.
  appendOperationLog(admin.db, { ledgerId, userId: manager.actor!.id, module: 'ledger', action: 'delete' })
  for (const source of [{ backupId }, { packagePath }, { packagePath: copyPath }]) {
    expect((await importBackupCommand(manager, source)).error?.code).toBe('UNAUTHORIZED')
  }
  // The same right plus a grant is enough, even for a copy that lies outside the recorded package
  // path.
  const holder = books.signIn({ permissions: { ledger_settings: true }, ledgerIds: [ledgerId] })
  await runCommand(holder, importBackupCommand, { packagePath: copyPath })
})

test('a deleted ledger comes back to whoever deleted it, and to no other user', async () => {
  const { packagePath } = await backUp(admin, ledgerId)
  const [holder, other] = [1, 2].map(() =>
    books.signIn({ permissions: { ledger_settings: true }, ledgerIds: [ledgerId] }),
  ) as [CommandContext, CommandContext]
  // Deletes through the command, unlike the bare log entry in the test above, which must not open
  // the ledger to anyone.
  await runCommand(holder, deleteLedgerCommand, { ledgerId, riskAcknowledged: true })
  // The user to be refused goes first, while the ledger is still deleted and not yet imported
  // again.
  for (const { db, actor } of [other, holder]) {
    const session = issueSession(db, actor!.id)
    // Resolves the actor from a new session, because the one in the sign-in context dates from
    // before the deletion.
    const context = { ...admin, actor: resolveSessionActor(db, session, 'cli') }
    const { error } = await importBackupCommand(context, { packagePath })
    expect(error?.code).toBe(actor === other.actor ? 'UNAUTHORIZED' : undefined)
  }
})

test('anybody else’s import grants the ledger to them alone, signs them out and leaves the settings', async () => {
  addWallpaper(admin)
  books.signIn({ username: 'li', ledgerIds: [ledgerId] })
  const backup = await backUp(admin, ledgerId)
  // From now on it is another installation's.
  editPackageDatabase(backup, "UPDATE system_settings SET value = '1' WHERE key = 'allow_same_maker_auditor'")
  const preferences = listUserPreferences(admin.db, admin.actor!.id)
  const manager = books.signIn({ permissions: { ledger_settings: true } })
  await runCommand(manager, importBackupCommand, { packagePath: backup.packagePath })
  // `li` has a grant for the ledger in the package, but it is not carried over to ledger 2.
  expect(listValues('SELECT user_id FROM user_ledger_permissions WHERE ledger_id = 2')).toEqual([
    manager.actor!.id,
  ])
  // The manager's own context is refused after the import, which shows that the session behind it
  // has ended.
  expect((await listBackupsCommand(manager)).error?.code).toBe('UNAUTHORIZED')
  expect(readSetting('allow_same_maker_auditor')).toBe('0')
  expect(listUserPreferences(manager.db, admin.actor!.id)).toEqual(preferences)
})

test('a write-protected package of an older release is imported and stays as it is', async () => {
  addWallpaper(admin)
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: 'invoice' })
  const backup = await backUp(admin, ledgerId)
  // Shapes the package like an older one: no folder for settings assets, no manifest entry for it,
  // and the ledger id as a string.
  rmSync(join(backup.packagePath, 'settings-assets'), { recursive: true })
  editManifest(backup, { schemaVersion: '2.0', ledgerId: `${ledgerId}`, settingsAssets: undefined })
  rewriteAsOlderRelease(backup, 5)
  // WAL mode is stored in the database file. Opening such a file in place can create `-wal` and
  // `-shm` files beside it, which the comparison of names at the end would catch.
  editPackageDatabase(backup, 'PRAGMA journal_mode = WAL')
  chmodSync(backup.backupPath, 0o444)
  // Taken after all the edits, so the later comparison sees just what the import itself does.
  const [bytes, names] = [readFileSync(backup.backupPath), readdirSync(backup.packagePath)]

  await runCommand(admin, importBackupCommand, { packagePath: backup.packagePath })
  const [storedPath] = listValues('SELECT stored_path FROM electronic_voucher_files WHERE ledger_id = 2')
  expect(readFileSync(storedPath as string, 'utf8')).toBe('invoice')
  expect(listUserPreferences(admin.db, admin.actor!.id)).toEqual({})
  expect(readFileSync(backup.backupPath).equals(bytes)).toBe(true)
  expect(readdirSync(backup.packagePath)).toEqual(names)
})

test('an import that fails half way leaves the books open, and as they were', async () => {
  // True once a staging folder holds assets for ledger 2, which marks the point at which the
  // import is to fail.
  const hasAssetFolder = () =>
    listImportStaging(books.databasePath).some((folder) => existsSync(join(folder, 'assets', 'ledger-2')))
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: 'invoice' })
  const backup = await backUp(admin, ledgerId)
  const names = readdirSync(dirname(books.databasePath))
  // The attachments are gathered with the books closed and all rows in their copy.
  const stopWatching = watchFileChanges((change) => {
    if (change === 'copyFileSync' && hasAssetFolder()) throw new Error('拔掉了')
  })
  // `finally` removes the watcher even if the command rejects, so it cannot disturb later tests.
  const { error } = await importBackupCommand(admin, { backupId: backup.backupId }).finally(stopWatching)
  expect(error).toMatchObject({
    code: 'FILE_OPERATION_FAILED',
    details: { state: 'failed', compensation: 'completed', reason: '拔掉了' },
  })
  // The same names as before mean that no staging folder is left beside the database.
  expect(readdirSync(dirname(books.databasePath))).toEqual(names)
  // Saving works, so the books are open again. Voucher id 2 shows that the failed import used up
  // no id in them.
  expect(await saveTestVoucher(admin, ledgerId)).toMatchObject({ voucherId: 2 })
})

test('a file that changes after the package was checked does not get in', async () => {
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'invoice' })
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  const isStaging = () => readdirSync(dirname(books.databasePath)).some((name) => name.includes('staging'))
  // Overwrites the attachment in the package as soon as a copy happens while a staging folder
  // exists, which is after the package was checked. The new text differs from `invoice` in both
  // content and length.
  const stopWatching = watchFileChanges((change) => {
    if (change === 'copyFileSync' && isStaging())
      writeFileSync(join(packagePath, 'electronic-vouchers/a.pdf'), 'forged')
  })
  const { error } = await importBackupCommand(admin, { backupId }).finally(stopWatching)
  expect(error?.details?.reason).toBe('创建导入副本时源包发生变化或复制不完整')
})

test('an import is refused while another program has the books open', async () => {
  const { backupId } = await backUp(admin, ledgerId)
  // The child takes a connection lease and then sleeps for a minute, so the lease lasts until the
  // kill below. Waiting for `ready` makes sure it is held before the import starts.
  const other = startSecondProcess(`
    import { acquireDatabaseConnectionLease } from './main/files/databaseSwitch/switchLock.ts'
    acquireDatabaseConnectionLease(${JSON.stringify(books.databasePath)})
    ready()
    sleep(60_000)`)
  await other.ready
  const { error } = await importBackupCommand(admin, { backupId })
  expect(error?.details).toMatchObject({ state: 'failed', reason: '账簿正被其他程序使用，请稍后重试' })
  expect(existsSync(join(dirname(books.databasePath), 'import-assets'))).toBe(false)

  await other.kill()
  // The same import succeeds once the lease is gone, and it gets ledger 2, so the refused attempt
  // left no ledger behind.
  expect(await runCommand(admin, importBackupCommand, { backupId })).toMatchObject({ importedLedgerId: 2 })
})

test('an import is refused while a write-protected file would bar the books after it', async () => {
  const { packagePath } = await backUp(admin, ledgerId)
  // The child process opens the books itself, so this process has to let go of them first.
  closeDatabase()
  const lockPath = switchLockPath(books.databasePath)
  // The empty name stands for the folder itself, as `join` then returns just `books.folder`; the
  // recursive listing adds everything below it.
  const ownPaths = ['', ...readdirSync(books.folder, { recursive: true })].map((name) =>
    join(books.folder, `${name}`),
  )
  // Runs in a child because root ignores file modes on Unix, and giving up root rights would
  // affect the whole test process. The loop tries the import with the lock file read-only, then
  // writable.
  const { ended } = startSecondProcess(`
    import { chmodSync } from 'node:fs'
    import { importBackupCommand } from './main/commands/packages/backupImportCommand.ts'
    import { getDatabase } from './main/database/connection.ts'
    import { setRuntimeContext } from './main/runtime/runtimeContext.ts'
    import { createTestContext } from './test/support/commandContext.ts'
    dropRootRights(${JSON.stringify(ownPaths)})
    const runtime = ${JSON.stringify(admin.runtime)}
    setRuntimeContext(runtime)
    const context = createTestContext({ db: getDatabase(), isAdmin: true, runtime })
    for (const mode of [0o444, 0o644]) {
      chmodSync(${JSON.stringify(lockPath)}, mode)
      const { error } = await importBackupCommand(context, { packagePath: ${JSON.stringify(packagePath)} })
      const { count } = context.db.prepare('SELECT count(*) AS count FROM ledgers').get()
      console.log(count, error?.message)
    }
    process.disconnect()`)
  // One line for each mode: with 0o444 the ledger count stays 1 and the message names the lock
  // file; with 0o644 it rises to 2 without an error.
  expect(await ended).toBe(
    `1 账簿文件不能写入：${lockPath}。请取消它的只读属性，或检查权限后重试。\n2 undefined\n`,
  )
})

test('a folder must be, or directly hold, exactly one package', async () => {
  const { packagePath } = await backUp(admin, ledgerId)
  const refusalOf = async (path: string) =>
    (await importBackupCommand(admin, { packagePath: path })).error?.message
  expect(await refusalOf(' ')).toBe('请提供账套备份目录路径')
  expect(await refusalOf(join(books.folder, 'missing'))).toBe('所选恢复路径不是有效的备份包目录')
  // The parent of the chosen path is remembered even though the import was refused.
  expect(readSetting('backup_import_last_dir')).toBe(books.folder)
  // Two levels above the package, so it is not held directly: the search does not go deeper than
  // one level.
  expect(await refusalOf(dirname(dirname(packagePath)))).toBe('所选目录中未找到备份包')

  cpSync(packagePath, `${packagePath}_2`, { recursive: true })
  expect(await refusalOf(dirname(packagePath))).toBe('所选目录中包含多个备份包，请进入具体备份目录后再导入')
  // The upper-case extension counts as well, so this folder now holds two database files.
  writeFileSync(join(`${packagePath}_2`, 'second.DB'), '')
  expect(await refusalOf(`${packagePath}_2`)).toBe('所选备份包目录必须且只能包含一个数据库备份文件')
  mkdirSync(`${packagePath}_3`)
  // Three folders lie side by side, but `_2` has two databases and `_3` is empty. Just the
  // original still qualifies, so the choice is clear and the import succeeds.
  expect(await refusalOf(dirname(packagePath))).toBeUndefined()
})
