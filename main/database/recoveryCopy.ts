/*
 * Writes a copy of an open database into a new folder, checks it and describes it in a manifest.
 * The order matters: the copy is flushed and verified before its hash is taken, and the manifest
 * comes last, so a manifest stands only beside a copy that passed the checks.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { flushToDisk, writeDurable } from '../services/files/durableFile.ts'
import { computeFileSha256 } from '../services/files/fileIntegrity.ts'
import { checkDatabaseIntegrity } from './databaseIntegrity.ts'
import { CURRENT_SCHEMA_VERSION } from './schema.ts'
import { readVersion } from './schemaVersion.ts'

interface RecoveryCopyManifest {
  sourcePath: string
  sourceVersion: number
  targetVersion: number
  createdAt: string
  sha256: string
}

/**
 * Saves and checks a copy of the books as they were before a migration, and returns its path. Nobody removes
 * these copies but the user.
 */
export function createRecoveryCopy(db: DatabaseSync, rootDirectory?: string): string {
  const location = db.location()
  if (location === null) throw new Error('内存数据库没有可复制的文件')
  const sourcePath = resolve(location)
  const root = resolve(rootDirectory ?? join(dirname(sourcePath), 'schema-backups'))
  mkdirSync(root, { recursive: true })
  // The random ending gives each call its own folder, so an earlier copy is not overwritten and
  // VACUUM INTO finds no file in its way.
  const folder = mkdtempSync(join(root, 'migration-'))
  const copyPath = join(folder, 'before.sqlite')
  // Reads through the connection, so commits that still lie in the write-ahead log are included,
  // which copying the main file alone would miss. SQLite refuses this inside a transaction.
  db.prepare('VACUUM INTO ?').run(copyPath)
  flushToDisk(copyPath)
  const sourceVersion = readVersion(db)
  checkCopy(copyPath, sourceVersion)
  const manifest: RecoveryCopyManifest = {
    sourcePath,
    sourceVersion,
    targetVersion: CURRENT_SCHEMA_VERSION,
    createdAt: new Date().toISOString(),
    sha256: computeFileSha256(copyPath),
  }
  writeDurable(join(folder, 'manifest.json'), JSON.stringify(manifest, null, 2))
  return copyPath
}

function checkCopy(copyPath: string, sourceVersion: number): void {
  const copy = new DatabaseSync(copyPath, { readOnly: true })
  try {
    checkDatabaseIntegrity(copy)
    if (readVersion(copy) !== sourceVersion) throw new Error('恢复副本版本与迁移源不一致')
  } finally {
    copy.close()
  }
}
