/*
 * Runs the backup commands on a fresh installation with one ledger and follows the packages from
 * creation through validation to deletion. The creation tests pin the layout of a package, its
 * file names and what it must not contain, and check that a failed backup leaves nothing behind.
 * The validation tests keep apart a bad package, which is a verdict and is recorded, and trouble
 * of the machine, which is an error and leaves the record as it was. The deletion tests first make
 * a newer backup, since the newest is refused, and then check what goes and what stays. Some tests
 * replace functions of node:fs or node:sqlite and have to put them back.
 */
import { randomUUID } from 'node:crypto'
import fs, {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { basename, dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { watchFileChanges } from '../../../test/support/diskCrash.ts'
import {
  addAttachment,
  addWallpaper,
  backUp,
  editManifest,
  type Installation,
  listValues,
  openInstallation,
} from '../../../test/support/features/installation.ts'
import { verifyPassword } from '../../security/password.ts'
import type { CommandContext } from '../framework/types.ts'
import { exportArchiveCommand } from './archiveCommands.ts'
import {
  createBackupCommand,
  deleteBackupCommand,
  listBackupsCommand,
  validateBackupCommand,
} from './backupCommands.ts'

let books: Installation
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  books = openInstallation()
  admin = books.admin
  // The slash and the colon cannot stand in a Windows file name, so this name shows how they are
  // replaced.
  ledgerId = await createTestLedger(admin, { name: 'A/B:C' })
})

test('a backup is made once for its operation, in a folder that lies behind a link and does not exist yet', async () => {
  admin.now = new Date(2024, 2, 5, 9, 7, 2)
  mkdirSync(join(books.folder, 'disk'))
  symlinkSync(join(books.folder, 'disk'), join(books.folder, 'link'), 'junction')
  // The ledger id is sent as text on purpose; the manifest below has it as a number.
  const request = {
    ledgerId: `${ledgerId}`,
    directoryPath: join(books.folder, 'link/new'),
    operationId: randomUUID(),
  }
  const backup = await runCommand(admin, createBackupCommand, request)

  const name = 'A_B_C_备份_20240305-090702'
  // The package lies under the real folder, disk/new, while the answer keeps the folder as the
  // user wrote it, with the link.
  const packagePath = join(books.folder, 'disk/new', `operation-${request.operationId}`, 'result', name)
  expect(backup).toMatchObject({
    directoryPath: request.directoryPath,
    backupPath: join(packagePath, `${name}.db`),
  })
  // The folder for documents is there even though this ledger has none.
  expect(readdirSync(packagePath).sort()).toEqual([`${name}.db`, 'electronic-vouchers', 'manifest.json'])
  // The manifest is compared as text, which pins the order of its fields and the indentation too.
  expect(readFileSync(backup.manifestPath, 'utf8')).toBe(
    JSON.stringify(
      {
        schemaVersion: '2.1',
        packageType: 'ledger_backup',
        ledgerId,
        ledgerName: 'A/B:C',
        period: null,
        fiscalYear: null,
        createdAt: '2024-03-05 09:07:02',
        databaseFile: `${name}.db`,
        checksum: backup.checksum,
        fileSize: backup.fileSize,
        attachments: [],
        settingsAssets: [],
      },
      null,
      2,
    ),
  )
  // The remembered folder is the one the user typed, not the one behind the link.
  expect(listValues("SELECT value FROM system_settings WHERE key = 'backup_create_last_dir'")).toEqual([
    request.directoryPath,
  ])

  expect(await runCommand(admin, createBackupCommand, request)).toEqual(backup)
  // The folder is part of what defines the operation, so the same id cannot be used again for
  // another one.
  const elsewhere = await createBackupCommand(admin, { ...request, directoryPath: books.folder })
  expect(elsewhere.error?.details?.reason).toBe('operationId 已绑定其他请求')
  // Three calls have led to one log entry: the repeat was answered from the first run, and the
  // refused one logged nothing.
  expect(listValues("SELECT target_id FROM operation_logs WHERE module = 'backup'")).toEqual(['1'])
})

test('a package holds the latest saves while somebody reads, and no secret', async () => {
  const reader = new DatabaseSync(books.databasePath)
  // The open read transaction holds on to the state before the save below. The package must
  // contain the new voucher all the same.
  reader.exec('BEGIN; SELECT * FROM vouchers')
  await saveTestVoucher(admin, ledgerId)
  // Rows set aside by a migration can hold data of other ledgers, so they count among the secrets
  // here.
  admin.db.exec(`INSERT INTO migration_conflicts (migration_version, table_name, source_key, reason, row_json)
    VALUES (1, 'vouchers', '1', 'old', 'another client')`)
  const { backupPath } = await backUp(admin, ledgerId)
  reader.close()

  // The raw bytes are searched because SQLite can leave the content of deleted rows in unused
  // parts of the file, where a query would not show it.
  const bytes = readFileSync(backupPath)
  const secrets = listValues(`SELECT password_hash FROM users WHERE username = 'admin'
    UNION ALL SELECT token_hash FROM auth_sessions UNION ALL SELECT row_json FROM migration_conflicts`)
  expect(secrets.map((secret) => bytes.includes(secret as string))).toEqual([false, false, false])
  const packed = new DatabaseSync(backupPath, { readOnly: true })
  expect(packed.prepare('SELECT * FROM voucher_entries').all()).toHaveLength(2)
  const hashes = packed.prepare('SELECT password_hash AS hash FROM users').all() as { hash: string }[]
  // Both users keep a row, but what stands in place of the hash is not accepted, not even when it
  // is itself given as the password.
  expect(hashes.map(({ hash }) => verifyPassword(hash, hash).valid)).toEqual([false, false])
  packed.close()
})

test('names that would clash or that no system stores are made fit', async () => {
  // Windows reserves the name con, even with an extension, and a hundred of these signs take 300
  // bytes, more than common file systems allow for a name.
  admin.db.prepare('UPDATE ledgers SET name = ?').run(`con.${'长'.repeat(100)}`)
  // Shortened to 16 characters, the one extension ends in half a sign and the other in blanks.
  const [halfSign, bareDot] = [`回单.${'长'.repeat(14)}😀`, `回单.${' '.repeat(15)}1`] as const
  // The first two differ in case alone, which clashes on many systems. The third already has the
  // name that the second would be given, and the last two pairs are exact duplicates.
  const names = ['发票.pdf', '发票.PDF', 'file-2-0.pdf', halfSign, halfSign, bareDot, bareDot]
  // A different text for each keeps the documents from being equal in content, so the names are
  // all that clashes.
  for (const [index, name] of names.entries()) addAttachment(admin, ledgerId, { name, text: `${index}` })
  for (const username of ['Li', 'li']) addWallpaper(books.signIn({ username }))
  const { backupId, packagePath } = await backUp(admin, ledgerId)

  const list = (folder: string) => readdirSync(join(packagePath, folder)).sort()
  // A clashing name becomes file, the record id and a counter. Record 2 finds file-2-0 taken and
  // gets file-2-1. Record 5 loses the half sign at the end of its extension, and record 7 is left
  // with no extension once the blanks are cut off.
  expect(list('electronic-vouchers')).toEqual([
    'file-2-0.pdf',
    'file-2-1.PDF',
    `file-5-0.${'长'.repeat(14)}`,
    'file-7-0',
    '发票.pdf',
    bareDot,
    halfSign,
  ])
  expect(list('settings-assets')).toEqual(['Li-wallpaper.png', 'li_2-wallpaper.png'])
  expect(await runCommand(admin, validateBackupCommand, { backupId })).toMatchObject({ valid: true })
})

// Each case removes or breaks one thing the backup needs, and names the start of the reason
// expected for it.
test.each<[string, () => unknown]>([
  [
    '电子凭证附件缺失：',
    () => rmSync(addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' }).storedPath),
  ],
  ['备份缺少用户壁纸文件：chief', () => rmSync(addWallpaper(admin))],
  ['备份文件没有完整写入磁盘', loseUnfinishedFiles],
  [
    '电子凭证记录 映射缺失：77',
    async () => {
      // The link below needs voucher 1 to exist; its source record 77 does not.
      await saveTestVoucher(admin, ledgerId)
      admin.db.exec(
        "INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (1, 'old', 77)",
      )
    },
  ],
])('a backup that would lack something leaves nothing and tells %s', async (reason, lose) => {
  // Some of these functions are asynchronous. Without the wait the backup could start before the
  // damage is done.
  await lose()
  const directoryPath = join(books.folder, 'backups')
  const { error } = await createBackupCommand(admin, { ledgerId, directoryPath })
  expect(error).toMatchObject({
    code: 'FILE_OPERATION_FAILED',
    details: { state: 'failed', compensation: 'completed', reason: expect.stringContaining(reason) },
  })
  // The chosen folder was made, but the unfinished package in it has been cleared away.
  expect(readdirSync(directoryPath)).toEqual([])
  expect(await runCommand(admin, listBackupsCommand)).toEqual([])
})

/**
 * Imitates a disk that loses what was written: each database file ending in .tmp is emptied as
 * soon as it is closed.
 */
function loseUnfinishedFiles(): void {
  const { close } = DatabaseSync.prototype
  // A function instead of an arrow, because the mock needs the database it is called on as this.
  const spy = vi.spyOn(DatabaseSync.prototype, 'close').mockImplementation(function (this: DatabaseSync) {
    // The path must be asked for before closing, since a closed database no longer tells it. It is
    // null for one in memory.
    const path = this.location() ?? ''
    close.call(this)
    if (path.endsWith('.tmp')) truncateSync(path)
  })
  // Runs even when the test fails, so later tests get the real close back.
  onTestFinished(() => spy.mockRestore())
}

test('no backup is put into the data folder', async () => {
  // The folder lies deep inside the data folder and does not exist yet, so the refusal cannot
  // depend on finding it.
  const directoryPath = join(admin.runtime.userDataPath, 'wallpapers', 'user-1')
  const { error } = await createBackupCommand(admin, { ledgerId, directoryPath })
  expect(error).toMatchObject({ code: 'VALIDATION_ERROR', message: expect.stringContaining('数据目录') })
  expect(existsSync(directoryPath)).toBe(false)
})

// Text that is no number and a number out of range get different messages, and 99 is a proper id
// without a ledger.
test.each([
  [{ ledgerId: 'x' }, { code: 'VALIDATION_ERROR', message: 'ledgerId 必须为正整数' }],
  [{ ledgerId: '0' }, { code: 'VALIDATION_ERROR', message: 'ledgerId 必须为有效正整数' }],
  [{ ledgerId: 99 }, { code: 'NOT_FOUND', details: { ledgerId: 99 } }],
  [{ operationId: 'x' }, { code: 'INTERNAL_ERROR', message: 'operationId 必须是 UUID v4' }],
  [
    { directoryPath: 'here' },
    { code: 'FILE_OPERATION_FAILED', details: { reason: '产物目录必须是显式绝对路径' } },
  ],
])('no backup is made for %o', async (payload, failure) => {
  // The payload is spread last and replaces one good value, so each case has a single fault.
  const { error } = await createBackupCommand(admin, { ledgerId, directoryPath: books.folder, ...payload })
  expect(error).toMatchObject(failure)
})

test('users see and touch the backups of their own ledgers only', async () => {
  const otherId = await createTestLedger(admin)
  // Backups 1 and 4 belong to the first ledger, 2 and 3 to the other.
  for (const id of [ledgerId, otherId, otherId, ledgerId]) await backUp(admin, id)
  // The manager has the permission but just one ledger; the clerk has both ledgers but not the
  // permission. Each lacks one of the two conditions.
  const manager = books.signIn({ permissions: { ledger_settings: true }, ledgerIds: [ledgerId] })
  const clerk = books.signIn({ ledgerIds: [ledgerId, otherId] })
  const listIds = async (user: CommandContext, payload?: object) =>
    (await runCommand(user, listBackupsCommand, payload)).map(({ id }) => id)
  expect(await listIds(admin)).toEqual([4, 3, 2, 1])
  expect(await listIds(admin, { ledgerId: `${otherId}` })).toEqual([3, 2])
  expect(await listIds(manager)).toEqual([4, 1])

  // One payload serves all four commands; each takes the fields it needs.
  const payload = { ledgerId: otherId, backupId: 2, directoryPath: books.folder }
  for (const command of [
    createBackupCommand,
    listBackupsCommand,
    validateBackupCommand,
    deleteBackupCommand,
  ]) {
    // A ledger outside the user's own gives UNAUTHORIZED, a missing permission FORBIDDEN.
    expect((await command(manager, payload)).error?.code).toBe('UNAUTHORIZED')
    expect((await command(clerk, payload)).error?.code).toBe('FORBIDDEN')
  }
})

test('a failed validation is an answer, and keeps the time of the last good one', async () => {
  const { backupId, backupPath, checksum } = await backUp(admin, ledgerId)
  // A fixed time for the good validation, so it can be told from that of the failed one.
  admin.now = new Date(2026, 0, 2, 3, 4, 5)
  expect(await runCommand(admin, validateBackupCommand, { backupId: `${backupId}` })).toEqual({
    valid: true,
    actualChecksum: checksum,
  })
  rmSync(backupPath)
  admin.now = new Date()
  // runCommand returns data here, so a package that fails is a result and not an error of the
  // command.
  expect(await runCommand(admin, validateBackupCommand, { backupId })).toEqual({
    valid: false,
    actualChecksum: null,
    error: '账套备份载荷文件不存在',
  })
  // The status turns to failed, while the time stays that of the good validation.
  expect(await runCommand(admin, listBackupsCommand)).toMatchObject([
    { status: 'failed', validated_at: '2026-01-02 03:04:05' },
  ])
})

// The copy error names a source and a destination. The message must end in temp, the folder with
// the trouble, and not blame the stick with the package.
test.each([
  ['copyFileSync', { code: 'ENOSPC', syscall: 'copyfile', path: 'stick', dest: 'temp' }],
  ['mkdtempSync', { code: 'EACCES', syscall: 'mkdtemp', path: 'temp' }],
])('a temporary folder that fails %s is no verdict on a package', async (failing, trouble) => {
  const { backupId } = await backUp(admin, ledgerId)
  // Throwing from the watcher makes the chosen file function fail as the system would make it.
  const stopWatching = watchFileChanges((change) => {
    if (change === failing) throw Object.assign(new Error(), trouble)
  })
  const { error } = await validateBackupCommand(admin, { backupId }).finally(stopWatching)
  expect(error?.message).toContain('：temp')
  // A verdict would have changed the status, so generated shows that none was recorded.
  expect(listValues('SELECT status FROM backup_packages')).toEqual(['generated'])
})

test('a document that cannot be read is named, and is no verdict on its package', async () => {
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' })
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  const documentPath = join(packagePath, 'electronic-vouchers', 'a.pdf')
  const { openSync } = fs
  // Registered before the function is replaced, so it is put back whatever happens afterwards.
  onTestFinished(() => {
    fs.openSync = openSync
    syncBuiltinESMExports()
  })
  // Opened for writing, it fails each read as a bad disk would.
  fs.openSync = (path, flags, mode) => openSync(path, path === documentPath ? 'a' : flags, mode)
  // Named imports of node:fs keep the old function until this call passes the replacement on to
  // them.
  syncBuiltinESMExports()
  const { error } = await validateBackupCommand(admin, { backupId })
  expect(error?.message).toContain(documentPath)
  // The package may be whole and the disk at fault, so the record is not marked as failed.
  expect(listValues('SELECT status FROM backup_packages')).toEqual(['generated'])
})

test('an older backup goes with its package, one that is gone only when confirmed, the newest never', async () => {
  const [old, gone, newest] = [
    await backUp(admin, ledgerId),
    await backUp(admin, ledgerId),
    await backUp(admin, ledgerId),
  ]
  // Gives the error of a deletion, or undefined if there was none.
  const refusalOf = async (payload: object) => (await deleteBackupCommand(admin, payload)).error
  expect((await refusalOf({ backupId: newest.backupId }))?.details?.reason).toBe(
    '请保留最新备份，仅允许删除旧版本',
  )
  expect(await refusalOf({ backupId: 99 })).toMatchObject({ code: 'NOT_FOUND', message: '备份记录不存在' })
  // Removing the record alone is refused while the package still exists, since the files would be
  // left without a record.
  expect((await refusalOf({ backupId: old.backupId, deleteRecordOnly: true }))?.code).toBe('VALIDATION_ERROR')

  // A file that the file manager made does not keep the folder alive; it goes with the package.
  writeFileSync(join(old.packagePath, 'Thumbs.db'), '')
  const request = { backupId: old.backupId, operationId: randomUUID() }
  const deletion = await runCommand(admin, deleteBackupCommand, request)
  expect(deletion).toMatchObject({ deletedPhysicalPackage: true, deletedPaths: [old.packagePath] })
  expect(readdirSync(dirname(old.packagePath))).toEqual([])
  // The record is gone by now, so the repeat can be answered only from what the operation kept.
  expect(await runCommand(admin, deleteBackupCommand, request)).toEqual(deletion)

  rmSync(gone.packagePath, { recursive: true })
  // Without its package the deletion asks for a confirmation first. The call below gives it with
  // deleteRecordOnly.
  expect(await refusalOf({ backupId: gone.backupId })).toMatchObject({
    code: 'RISK_CONFIRMATION_REQUIRED',
    details: { missingPhysicalPackage: true, packagePath: gone.packagePath },
  })
  // Both values are sent as text and must be understood like the number and the boolean.
  const recordOnly = await runCommand(admin, deleteBackupCommand, {
    backupId: `${gone.backupId}`,
    deleteRecordOnly: 'true',
  })
  expect(recordOnly).toMatchObject({ deletedPhysicalPackage: false, deletedPaths: [] })
  expect(listValues('SELECT id FROM backup_packages')).toEqual([newest.backupId])
})

test('what others have put into a package outlives it, and is named', async () => {
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: 'invoice' })
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  // A newer backup makes the first one an older version, which may be deleted.
  await backUp(admin, ledgerId)
  // One lies among the documents of the package, one has the name of a package file but sits in a
  // foreign folder, and one lies at the top.
  const foreign = ['electronic-vouchers/合同.pdf', '报表/manifest.json', '资产负债表.xlsx']
  mkdirSync(join(packagePath, '报表'))
  for (const name of foreign) writeFileSync(join(packagePath, name), name)

  const { keptPaths, isListMissing } = await runCommand(admin, deleteBackupCommand, { backupId })
  expect(isListMissing).toBe(false)
  // A foreign folder is named once as a whole, not file by file.
  expect(keptPaths.sort()).toEqual(
    ['electronic-vouchers/合同.pdf', '报表', '资产负债表.xlsx'].map((name) => join(packagePath, name)),
  )
  // The folder of the documents stays because a foreign file lies in it. join gives the names the
  // separators of the system.
  const left = (readdirSync(packagePath, { recursive: true }) as string[]).sort()
  expect(left).toEqual(['electronic-vouchers', '报表', ...foreign].map((name) => join(name)).sort())
})

test('a file that is saved into a package while it is being deleted is not lost', async () => {
  const { backupId, packagePath } = await backUp(admin, ledgerId)
  await backUp(admin, ledgerId)
  const saved = join(packagePath, '资产负债表.xlsx')
  // The new file appears while the deletion is already at work, as if somebody saved a table at
  // that moment.
  const stopWatching = watchFileChanges((change) => {
    if (change === 'openSync') writeFileSync(saved, '')
  })
  const { error } = await deleteBackupCommand(admin, { backupId }).finally(stopWatching)
  expect(error?.message).toContain('请重试')
  // The second attempt finds the file from the start, so it can finish, keep the file and name it.
  expect(await runCommand(admin, deleteBackupCommand, { backupId })).toMatchObject({ keptPaths: [saved] })
  expect(readdirSync(packagePath)).toEqual([basename(saved)])
})

test('documents stay that no manifest names, and are not told as somebody else’s', async () => {
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: 'invoice' })
  const { backupId, manifestPath, packagePath } = await backUp(admin, ledgerId)
  await backUp(admin, ledgerId)
  // The manifest is the list of the documents that belong to the package. Without it they stay,
  // and isListMissing says so.
  rmSync(manifestPath)
  expect(await runCommand(admin, deleteBackupCommand, { backupId })).toMatchObject({
    keptPaths: [join(packagePath, 'electronic-vouchers', '发票.pdf')],
    isListMissing: true,
  })
})

test('another backup that was copied over an older one stays whole', async () => {
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: 'invoice' })
  const { backupId, backupPath, manifestPath, packagePath } = await backUp(admin, ledgerId)
  await backUp(admin, ledgerId)
  writeFileSync(join(packagePath, 'newer.db'), '')
  // The manifest now describes a package around newer.db, as if another backup had been copied
  // into the folder.
  editManifest({ manifestPath }, { databaseFile: 'newer.db' })
  const { deletedPaths } = await runCommand(admin, deleteBackupCommand, { backupId })
  // Only the database file that the record itself names goes. The manifest, the new database and
  // the document belong to the other backup.
  expect(deletedPaths).toEqual([backupPath])
})

test('a package takes no other package into its folder', async () => {
  const { packagePath } = await backUp(admin, ledgerId)
  const fiscalYear = '2026'
  const archive = await runCommand(admin, exportArchiveCommand, {
    ledgerId,
    fiscalYear,
    directoryPath: books.folder,
  })
  const before = readdirSync(books.folder, { recursive: true })
  // Tries the package itself, a folder below it that does not exist yet, and a package of the
  // other kind.
  for (const directoryPath of [packagePath, join(packagePath, 'new/er'), archive.exportPath]) {
    for (const command of [createBackupCommand, exportArchiveCommand]) {
      const { error } = await command(admin, { ledgerId, fiscalYear, directoryPath })
      expect(error).toMatchObject({ code: 'VALIDATION_ERROR', message: expect.stringContaining('已有的包') })
    }
  }
  // The comparison covers all subfolders, so not even an empty folder may be left by the refused
  // commands.
  expect(readdirSync(books.folder, { recursive: true })).toEqual(before)
})

// In these records the database and the manifest lie directly in some folder. If nothing else is
// in it, the folder goes as a whole; otherwise just the two files go. In the last case the record
// points at the live database, so the manifest alone may be deleted.
test.each([
  { where: 'a folder of its own', folder: 'old', others: [], deleted: ['old'] },
  { where: 'the documents', folder: 'documents', others: ['letter.txt'], deleted: ['old.db', 'old.json'] },
  { where: 'the user data', folder: 'zelk-app', others: [], deleted: ['old.db', 'old.json'] },
  { where: 'the folder of the books', folder: 'zelk-app/data', others: [], deleted: ['old.db', 'old.json'] },
  {
    where: 'the books themselves',
    folder: 'zelk-app/data',
    file: 'zelk-accounting.db',
    others: [],
    deleted: ['old.json'],
  },
])(
  'an older release’s backup in $where takes nothing else with it',
  async ({ folder, file, others, deleted }) => {
    const inFolder = (name: string) => join(books.folder, folder, name)
    mkdirSync(inFolder(''), { recursive: true })
    // When a case names its own file, that file is the database in use and must not be overwritten
    // here.
    for (const name of [...(file ? [] : ['old.db']), 'old.json', ...others])
      writeFileSync(inFolder(name), name)
    // The record is inserted by hand because the command would give the backup a package folder of
    // its own.
    admin.db
      .prepare(
        "INSERT INTO backup_packages (ledger_id, backup_path, manifest_path, checksum) VALUES (?, ?, ?, '')",
      )
      .run(ledgerId, inFolder(file ?? 'old.db'), inFolder('old.json'))
    // Makes a newer backup, so that record 1 is no longer the newest and can be deleted.
    await backUp(admin, ledgerId)

    const { deletedPaths } = await runCommand(admin, deleteBackupCommand, { backupId: 1 })
    expect(deletedPaths.map((path) => basename(path))).toEqual(deleted)
    expect(deletedPaths.filter(existsSync)).toEqual([])
    // Whatever the case, the live database and the files of others are still in place.
    expect([books.databasePath, ...others.map(inFolder)].every(existsSync)).toBe(true)
  },
)
