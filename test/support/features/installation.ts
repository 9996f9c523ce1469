import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { onTestFinished } from 'vitest'
import type { CommandContext } from '../../../main/commands/framework/types.ts'
import { createBackupCommand } from '../../../main/commands/packages/backupCommands.ts'
import { closeDatabase, getDatabase, getDatabasePath } from '../../../main/database/connection.ts'
import { getColumnNames, getSchemaObjects } from '../../../main/database/migrations/migrationSchema.ts'
import { createCurrentSchema } from '../../../main/database/schema.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  setRuntimeContext,
} from '../../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../../main/services/databaseStart/init.ts'
import type { BackupArtifactPaths } from '../../../main/services/packages/backup/backupManifest.ts'
import { measureFile } from '../../../main/services/packages/packageFiles.ts'
import { replaceUserWallpaperFromBuffer } from '../../../main/services/settings/wallpaperPreference.ts'
import { runCommand } from '../books.ts'
import { createTestContext, type TestContextOptions } from '../commandContext.ts'
import { createTemporaryFolder } from '../temporaryFolder.ts'

export interface Installation {
  /** The application-data folder. What a test makes outside the user data can lie here too. */
  folder: string
  databasePath: string
  /** An administrator named "chief". A command that replaces the books puts the new ones into its own context only. */
  admin: CommandContext
  signIn(user: Omit<TestContextOptions, 'db' | 'runtime'>): CommandContext
}

/**
 * New books as this process's own, laid out as an installed application has them: for commands that replace their
 * file. The books of an earlier call are closed.
 */
export function openInstallation(): Installation {
  const folder = createTemporaryFolder()
  const runtime = createNodeRuntimeContext({ appDataPath: folder, isDevelopment: false })
  closeDatabase()
  setRuntimeContext(runtime)
  onTestFinished(() => {
    closeDatabase()
    clearRuntimeContext()
  })
  initializeDatabase({ initialAdminPassword: 'secret' })
  const signIn: Installation['signIn'] = (user) => createTestContext({ ...user, db: getDatabase(), runtime })
  return {
    folder,
    databasePath: getDatabasePath(),
    admin: signIn({ username: 'chief', isAdmin: true }),
    signIn,
  }
}

/** An electronic voucher with its original on the disk. */
export function addAttachment(
  { db, runtime, actor }: CommandContext,
  ledgerId: number,
  { name, text }: { name: string; text: string },
): { recordId: number; storedPath: string } {
  const sha256 = createHash('sha256').update(text).digest('hex')
  const storedPath = join(
    runtime.userDataPath,
    'electronic-vouchers',
    `ledger-${ledgerId}`,
    sha256,
    'original',
  )
  mkdirSync(dirname(storedPath), { recursive: true })
  writeFileSync(storedPath, text)
  const file = db
    .prepare(
      `INSERT INTO electronic_voucher_files
         (ledger_id, original_name, stored_name, stored_path, sha256, file_size, imported_by, imported_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, '2026-01-20 08:00:00')`,
    )
    .run(ledgerId, name, name, storedPath, sha256, Buffer.byteLength(text), actor!.id)
  const record = db
    .prepare('INSERT INTO electronic_voucher_records (ledger_id, file_id, fingerprint) VALUES (?, ?, ?)')
    .run(ledgerId, file.lastInsertRowid, sha256)
  return { recordId: Number(record.lastInsertRowid), storedPath }
}

/** Gives the context's user a wallpaper, and answers its path. */
export function addWallpaper({ db, runtime, actor }: CommandContext): string {
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  return replaceUserWallpaperFromBuffer(db, runtime.userDataPath, actor!.id, picture, 'png').wallpaperPath!
}

export async function backUp(context: CommandContext, ledgerId: number) {
  const directoryPath = join(context.runtime.appDataPath, 'backups')
  const backup = await runCommand(context, createBackupCommand, { ledgerId, directoryPath })
  return { ...backup, packagePath: dirname(backup.manifestPath) }
}

/** All books as they are now, in the form in which older releases backed them up. */
export function writeSnapshot({ db, runtime }: CommandContext) {
  const packagePath = join(runtime.appDataPath, 'snapshot')
  const [backupPath, manifestPath] = [join(packagePath, 'all.db'), join(packagePath, 'manifest.json')]
  mkdirSync(packagePath)
  db.prepare('VACUUM INTO ?').run(backupPath)
  const manifest = { schemaVersion: '1.0', packageType: 'system_backup', ledgerId: 1, databaseFile: 'all.db' }
  writeFileSync(manifestPath, JSON.stringify({ ...manifest, ...measureFile(backupPath) }))
  return { packagePath, backupPath, manifestPath }
}

export function editManifest({ manifestPath }: { manifestPath: string }, changes: object): void {
  writeFileSync(
    manifestPath,
    JSON.stringify({ ...JSON.parse(readFileSync(manifestPath, 'utf8')), ...changes }),
  )
}

/** Changes a package's database as somebody would who knows the format: the manifest still fits afterwards. */
export function editPackageDatabase(paths: BackupArtifactPaths, sql: string): void {
  const db = new DatabaseSync(paths.backupPath, { enableForeignKeyConstraints: false })
  db.exec(sql)
  db.close()
  editManifest(paths, measureFile(paths.backupPath))
}

/** Rewrites a package's database as the releases of that schema version made it, with the same rows. */
export function rewriteAsOlderRelease(paths: BackupArtifactPaths, version: number): void {
  const olderPath = `${paths.backupPath}.older`
  const db = new DatabaseSync(olderPath, { enableForeignKeyConstraints: false })
  createCurrentSchema(db, version)
  db.exec(`PRAGMA user_version = ${version}`)
  db.prepare('ATTACH ? AS newer').run(paths.backupPath)
  for (const { type, name } of getSchemaObjects(db)) {
    if (type !== 'table') continue
    const columns = getColumnNames(db, name).join(', ')
    db.exec(`INSERT INTO main.${name} (${columns}) SELECT ${columns} FROM newer.${name}`)
  }
  db.close()
  renameSync(olderPath, paths.backupPath)
  editManifest(paths, measureFile(paths.backupPath))
}

/** The first column of each row. */
export function listValues(sql: string): unknown[] {
  return getDatabase()
    .prepare(sql)
    .all()
    .map((row) => Object.values(row)[0])
}
