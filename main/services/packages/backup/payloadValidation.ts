import { chmodSync, constants, copyFileSync, statSync } from 'node:fs'
import type { DatabaseSync } from 'node:sqlite'
import { checkDatabaseIntegrity } from '../../../database/databaseIntegrity.ts'
import { type DatabaseCopiers, withDatabaseSnapshot } from '../../../database/databaseSnapshot.ts'
import {
  getColumnNames,
  getSchemaObjects,
  quoteIdentifier,
} from '../../../database/migrations/migrationSchema.ts'
import { runDatabaseMigrations } from '../../../database/migrations/migrations.ts'
import { CURRENT_SCHEMA_VERSION } from '../../../database/schema.ts'
import { requireStoredFilename, resolveContainedPath } from '../../../files/containedPath.ts'
import { computeFileSha256 } from '../../../files/fileIntegrity.ts'
import { isOutOfRoom } from '../../../runtime/explainError.ts'
import { sqliteErrorCode } from '../../../runtime/sqliteErrors.ts'
import { type LedgerBackupManifest, listWallpaperOwners, SETTINGS_ASSETS_FOLDER } from './backupManifest.ts'
import { withPrivateDatabase } from './packageDatabase.ts'
import { assertMigratableSchema, checkSourceLinks } from './packageSchema.ts'

export interface DeclaredPackage {
  packageDir: string
  manifest: LedgerBackupManifest
  ledgerId: number
}

/**
 * The copy is compared with the manifest's checksum, which proves more than any second look at the source. A log
 * beside the file is no part of a package.
 */
const FILE_ALONE: DatabaseCopiers = {
  main: {
    digest: (path) => String(statSync(path).size),
    copy: (fromPath, toPath) => copyFileSync(fromPath, toPath, constants.COPYFILE_FICLONE),
  },
  log: { digest: () => '', copy: () => undefined },
}

/** What SQLite says when the disk or the memory fails it, and not the file's contents. */
const MACHINE_TROUBLES = ['SQLITE_IOERR', 'SQLITE_CANTOPEN', 'SQLITE_READONLY', 'SQLITE_NOMEM']

/** The private copy could not be made or used, for the given cause. That is no defect of the package. */
export class PrivateCopyError extends Error {}

/** Checks a package's database against its manifest, on a copy: SQLite would write beside the package's own file. */
export function checkPayloadDatabase(filePath: string, declared: DeclaredPackage): void {
  let hasCopy = false
  function checkCopy(copyPath: string): void {
    hasCopy = true
    if (computeFileSha256(copyPath) !== declared.manifest.checksum)
      throw new Error('校验期间备份载荷发生变化')
    // On a file that it may not write, SQLite leaves the CHECK constraints unchecked, which the import then meets.
    chmodSync(copyPath, 0o600)
    withPrivateDatabase(copyPath, (db) => {
      const version = requireSupportedVersion(db)
      assertMigratableSchema(db, version)
      checkDatabaseIntegrity(db)
      checkSingleLedger(db, declared.ledgerId)
      checkAttachmentRows(db, declared)
      checkWallpaperRows(db, declared)
      // Whether the rows of an older release fit today's schema shows only when it is tried.
      if (version < CURRENT_SCHEMA_VERSION) runDatabaseMigrations(db)
      checkSourceLinks(db)
    })
  }
  try {
    withDatabaseSnapshot(filePath, checkCopy, FILE_ALONE)
  } catch (cause) {
    if (!hasCopy || isMachineTrouble(cause)) throw new PrivateCopyError('', { cause })
    throw cause
  }
}

function isMachineTrouble(error: unknown): boolean {
  return isOutOfRoom(error) || MACHINE_TROUBLES.includes(sqliteErrorCode(error) ?? '')
}

function requireSupportedVersion(db: DatabaseSync): number {
  const version = db.prepare('PRAGMA user_version').get()!.user_version as number
  if (version < 0 || version > CURRENT_SCHEMA_VERSION) throw new Error('账套载荷数据库版本不受支持')
  return version
}

function checkSingleLedger(db: DatabaseSync, ledgerId: number): void {
  const ledgers = db.prepare('SELECT id = ? AS isDeclared FROM ledgers LIMIT 2').all(ledgerId)
  if (ledgers.length !== 1 || !ledgers[0]!.isDeclared) throw new Error('备份包必须仅包含清单声明的一个账套')
  for (const { type, name } of getSchemaObjects(db)) {
    if (type !== 'table' || !getColumnNames(db, name).includes('ledger_id')) continue
    if (db.prepare(`SELECT 1 FROM ${quoteIdentifier(name)} WHERE ledger_id <> ?`).get(ledgerId)) {
      throw new Error(`备份包混入其他账套记录：${name}`)
    }
  }
}

function checkAttachmentRows(db: DatabaseSync, { packageDir, manifest }: DeclaredPackage): void {
  const { count } = db.prepare('SELECT count(*) AS count FROM electronic_voucher_files').get()!
  if (count !== manifest.attachments.length) throw new Error('数据库附件记录与清单数量不一致')
  const unmatched = new Map(manifest.attachments.map((attachment) => [attachment.relativePath, attachment]))
  const rows = db
    .prepare('SELECT stored_name, stored_path, sha256, file_size FROM electronic_voucher_files')
    .all()
  for (const row of rows) {
    requireStoredFilename(row.stored_name)
    resolveContainedPath(packageDir, row.stored_path)
    const attachment = unmatched.get(row.stored_path as string)
    const matches =
      attachment?.storedName === row.stored_name &&
      attachment.checksum === row.sha256 &&
      attachment.fileSize === row.file_size
    if (!matches) throw new Error('数据库附件记录与清单不一致或重复')
    unmatched.delete(attachment.relativePath)
  }
}

function checkWallpaperRows(db: DatabaseSync, { packageDir, manifest }: DeclaredPackage): void {
  const assets = manifest.settingsAssets ?? []
  // Such packages knew no wallpapers, and the import drops what their preferences say of them.
  if (manifest.schemaVersion === '2.0' && assets.length === 0) return
  const preferences = listWallpaperOwners(db)
  const owners = new Set<string>()
  for (const { kind, ownerUsername, relativePath } of assets) {
    if (kind !== 'wallpaper' || typeof ownerUsername !== 'string' || owners.has(ownerUsername)) {
      throw new Error('设置资产类型或用户对应关系无效')
    }
    if (!relativePath.startsWith(`${SETTINGS_ASSETS_FOLDER}/`)) throw new Error('设置资产路径不在受控目录')
    if (!preferences.some(({ username }) => username === ownerUsername)) {
      throw new Error('设置资产缺少对应用户壁纸记录')
    }
    owners.add(ownerUsername)
  }
  for (const { username, wallpaperPath } of preferences) {
    resolveContainedPath(packageDir, wallpaperPath)
    if (!owners.has(username)) throw new Error('用户壁纸记录缺少对应设置资产')
  }
  if (preferences.length !== owners.size) throw new Error('设置资产与用户壁纸记录数量不一致')
}
