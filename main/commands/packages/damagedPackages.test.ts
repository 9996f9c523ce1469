/*
 * Feeds one sound ledger backup, damaged in a different way for each case, to both the validator
 * and the import command. Every case pairs a function that spoils a copy of the package with a
 * text that the error must contain. Small builders make these functions from SQL or from manifest
 * changes. Both entry points have to name the same cause, and at the end the books must still hold
 * only the original ledger.
 */
import { execFileSync } from 'node:child_process'
import { appendFileSync, cpSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestLedger, saveTestVoucher } from '../../../test/support/books.ts'
import {
  addAttachment,
  addWallpaper,
  backUp,
  editManifest,
  editPackageDatabase,
  listValues,
  openInstallation,
  rewriteAsOlderRelease,
} from '../../../test/support/features/installation.ts'
import { CURRENT_SCHEMA_VERSION } from '../../database/schema.ts'
import type { BackupArtifactPaths } from '../../services/packages/backup/backupManifest.ts'
import { validateLedgerBackupArtifact } from '../../services/packages/backup/backupValidation.ts'
import { measureFile } from '../../services/packages/packageFiles.ts'
import { importBackupCommand } from './backupImportCommand.ts'

/**
 * Gets the paths of a copy that it may change freely; inPackage turns a relative path into one
 * inside that copy.
 */
type Damage = (paths: BackupArtifactPaths & { inPackage(path: string): string }) => void

/**
 * The two files that the sound package carries besides its database and manifest, written as the
 * manifest names them.
 */
const ATTACHMENT = 'electronic-vouchers/a.pdf'
const WALLPAPER = 'settings-assets/chief-wallpaper.png'
/**
 * The recursion never runs out of rows, so a query on it does not return. A check that read the
 * view or fired the trigger built from it would hang the test instead of giving an error.
 */
const ENDLESS =
  'WITH RECURSIVE ids (id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM ids) SELECT max(id) AS id FROM ids'

/**
 * Ties a voucher to an electronic voucher record. With record 77, which does not exist, the
 * mapping is missing; two vouchers tied to record 1 make migration step 6 fail.
 */
const link = (voucherId: number, recordId: number) =>
  `INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id)
   VALUES (${voucherId}, 'electronic_voucher', ${recordId})`
/**
 * Cases built on this expect errors from inside the database, so the helper has to keep the
 * manifest in step with the changed file. Otherwise they would all end at the comparison of
 * manifest and payload.
 */
const sql =
  (text: string): Damage =>
  (paths) =>
    editPackageDatabase(paths, text)
/** A package of an older release, changed the same way. */
const ofVersion5 =
  (text: string): Damage =>
  (paths) => {
    // The rewrite comes first, so that the SQL meets the version 5 tables and its changes are
    // still there when the migration starts.
    rewriteAsOlderRelease(paths, 5)
    editPackageDatabase(paths, text)
  }
/**
 * A key set to undefined drops out when the manifest is written as JSON, which is how the case of
 * the missing settingsAssets works.
 */
const manifest =
  (changes: object): Damage =>
  (paths) =>
    editManifest(paths, changes)
/**
 * Changes one field of the first entry and keeps the others, so the case fails for that field
 * alone.
 */
const firstOf =
  (list: string, changes: object): Damage =>
  (paths) => {
    // The list is written back with this one entry. The package has one attachment and one
    // settings asset, so the count stays right.
    const [first] = JSON.parse(readFileSync(paths.manifestPath, 'utf8'))[list]
    editManifest(paths, { [list]: [{ ...first, ...changes }] })
  }

/**
 * The order follows no dependency, as each case gets its own copy. Some texts come up twice
 * because different damages must lead to the same refusal. In the case of the repeated file the
 * attachment path is given in capitals, so paths that differ only in case have to count as the
 * same file.
 */
const DAMAGES: [error: string, Damage][] = [
  ['账套备份清单损坏', ({ manifestPath }) => writeFileSync(manifestPath, '{')],
  ['账套备份清单中的账套 ID 必须为有效正整数', ({ manifestPath }) => writeFileSync(manifestPath, 'null')],
  ['账套备份清单中的账套 ID 必须为有效正整数', manifest({ ledgerId: '1a' })],
  ['账套备份清单与载荷文件不一致', ({ backupPath }) => appendFileSync(backupPath, 'x')],
  ['账套备份清单与载荷文件不一致', manifest({ schemaVersion: '2.2' })],
  ['账套备份清单与载荷文件不一致', manifest({ settingsAssets: undefined })],
  ['仅允许受控相对路径', manifest({ attachments: [null] })],
  ['不安全的相对路径名称', firstOf('attachments', { relativePath: '../outside.pdf' })],
  ['备份清单包含重复文件', firstOf('settingsAssets', { relativePath: ATTACHMENT.toUpperCase() })],
  ['附件存储名称与相对路径不一致', firstOf('attachments', { storedName: 'b.pdf' })],
  ['账套载荷数据库版本不受支持', sql(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION + 1}`)],
  [
    '数据库 schema 对象数量与当前版本不一致',
    sql('CREATE TRIGGER sqlitex AFTER INSERT ON users BEGIN SELECT 1; END'),
  ],
  [
    '不支持的历史 schema 对象：view ledgers',
    ofVersion5(`DROP TABLE ledgers; CREATE VIEW ledgers AS ${ENDLESS}`),
  ],
  ['不支持的历史 schema 对象：virtual notes', ofVersion5('CREATE VIRTUAL TABLE notes USING fts5(text)')],
  [
    '数据库文件已损坏',
    (paths) => {
      // Writes 1100 bytes of plain text and then records their true size and checksum, so the file
      // passes the comparison and fails only when it is opened as a database.
      writeFileSync(paths.backupPath, 'no database'.repeat(100))
      editManifest(paths, measureFile(paths.backupPath))
    },
  ],
  [
    '不支持的历史 schema 对象：trigger endless',
    sql(`CREATE TRIGGER endless AFTER UPDATE ON ledgers BEGIN ${ENDLESS}; END;
      UPDATE periods SET period = '2001-01' WHERE id = 1; PRAGMA user_version = 1`),
  ],
  [
    '数据库迁移失败（源版本 5，步骤 6',
    ofVersion5(`INSERT INTO vouchers (id, ledger_id, period, voucher_date, voucher_number) VALUES (2, 1, '', '', 2);
      ${link(1, 1)}; ${link(2, 1)}`),
  ],
  ['数据库 quick_check 失败', sql('PRAGMA ignore_check_constraints = ON; UPDATE vouchers SET status = 9')],
  ['数据库外键校验失败', sql('DELETE FROM vouchers')],
  ['电子凭证记录 映射缺失：77', sql(link(1, 77))],
  ['备份包必须仅包含清单声明的一个账套', manifest({ ledgerId: 2 })],
  [
    '备份包混入其他账套记录：a"b',
    ofVersion5('CREATE TABLE "a""b" (ledger_id); INSERT INTO "a""b" VALUES (2)'),
  ],
  ['数据库附件记录与清单数量不一致', manifest({ attachments: [] })],
  ['仅允许受控相对路径', sql("UPDATE electronic_voucher_files SET stored_path = '/etc/passwd'")],
  ['数据库附件记录与清单不一致或重复', sql('UPDATE electronic_voucher_files SET file_size = 99')],
  ['设置资产类型或用户对应关系无效', firstOf('settingsAssets', { kind: 'sound' })],
  ['设置资产路径不在受控目录', firstOf('settingsAssets', { relativePath: 'wallpaper.png' })],
  ['设置资产缺少对应用户壁纸记录', firstOf('settingsAssets', { ownerUsername: 'admin' })],
  ['用户壁纸记录缺少对应设置资产', manifest({ settingsAssets: [] })],
  [`账套备份附件校验失败：${ATTACHMENT}`, ({ inPackage }) => writeFileSync(inPackage(ATTACHMENT), 'b')],
  [`备份设置资产缺失：${WALLPAPER}`, ({ inPackage }) => rmSync(inPackage(WALLPAPER))],
  [`备份设置资产大小不一致：${WALLPAPER}`, firstOf('settingsAssets', { fileSize: 1 })],
  [
    '备份包包含未声明文件：settings-assets/x',
    ({ inPackage }) => writeFileSync(inPackage('settings-assets/x'), ''),
  ],
  [
    '路径中不能有链接',
    ({ inPackage }) => {
      // The folder moves next to the package and a link takes its place. The files behind the link
      // are unchanged, so only the link itself can be the cause of the refusal.
      renameSync(inPackage('electronic-vouchers'), inPackage('../outside'))
      symlinkSync(inPackage('../outside'), inPackage('electronic-vouchers'), 'junction')
    },
  ],
]

/**
 * Opening a pipe for reading waits for a writer, and none ever comes. These cases end only if the
 * checks look at the kind of file before they read it.
 */
const PIPES: typeof DAMAGES = [
  [`账套备份附件缺失：${ATTACHMENT}`, ({ inPackage }) => putPipe(inPackage(ATTACHMENT))],
  ['备份包包含未声明文件：', ({ backupPath }) => putPipe(`${backupPath}-wal`)],
]

test('a damaged or prepared package is not valid, and not imported', async () => {
  // The ledger gets a voucher, an attachment and a wallpaper, so that each part of the package has
  // something to damage.
  const { admin, folder } = openInstallation()
  const ledgerId = await createTestLedger(admin)
  await saveTestVoucher(admin, ledgerId)
  addAttachment(admin, ledgerId, { name: 'a.pdf', text: 'a' })
  addWallpaper(admin)
  const sound = await backUp(admin, ledgerId)

  // Windows keeps no pipes among its files.
  for (const [index, [error, damage]] of [
    ...DAMAGES,
    ...(process.platform === 'win32' ? [] : PIPES),
  ].entries()) {
    // The index gives each case its own folder, so no damage carries over to the next and the
    // sound package stays as it was.
    const packagePath = join(folder, `damaged-${index}`)
    cpSync(sound.packagePath, packagePath, { recursive: true })
    const inPackage = (path: string) => join(packagePath, path)
    // The payload keeps the name it had in the sound package, so the copied manifest still fits
    // it.
    const [backupPath, manifestPath] = [inPackage(basename(sound.backupPath)), inPackage('manifest.json')]
    damage({ backupPath, manifestPath, inPackage })

    const verdict = validateLedgerBackupArtifact(backupPath, manifestPath)
    // A soft expectation records the failure and lets the loop go on, so one run shows all the
    // cases that went wrong.
    expect.soft(verdict).toMatchObject({ valid: false, error: expect.stringContaining(error) })
    const failure = (await importBackupCommand(admin, { packagePath })).error
    // Damage noticed before the operation starts, such as a manifest that is no JSON, is told in
    // the message; later causes are in details.reason.
    expect.soft(failure?.details?.reason ?? failure?.message).toContain(error)
  }
  // Checked once after all the cases: a single import that went through would have added a ledger.
  expect(listValues('SELECT id FROM ledgers')).toEqual([ledgerId])
})

function putPipe(path: string): void {
  // The attachment exists and must go first, because mkfifo does not replace a file. The -wal file
  // may not exist, and force keeps that from throwing.
  rmSync(path, { force: true })
  execFileSync('mkfifo', [path])
}
