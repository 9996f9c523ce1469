import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { flushToDisk, writeDurable } from '../../files/durableFile.ts'
import { computeFileSha256 } from '../../files/fileIntegrity.ts'
import { checkDatabaseIntegrity } from '../databaseIntegrity.ts'
import { CURRENT_SCHEMA_VERSION } from '../schema.ts'
import { readVersion } from '../schemaVersion.ts'

interface RecoveryCopyManifest {
  sourcePath: string
  sourceVersion: number
  targetVersion: number
  createdAt: string
  sha256: string
}

const COPY_NAME = 'before.sqlite'
const MANIFEST_NAME = 'manifest.json'
/** Stands in a folder until its copy is complete. */
const UNFINISHED_NAME = 'unfinished'

/**
 * Saves and checks a copy of the books as they were before a migration, and returns its path. Nobody removes
 * these copies but the user. Books that cannot be migrated are tried again at every start: one copy of them
 * is enough, or a few starts would fill the disk.
 */
export function createRecoveryCopy(db: DatabaseSync, rootDirectory?: string): string {
  const location = db.location()
  if (location === null) throw new Error('内存数据库没有可复制的文件')
  const sourcePath = resolve(location)
  const root = resolve(rootDirectory ?? join(dirname(sourcePath), 'schema-backups'))
  mkdirSync(root, { recursive: true })
  const earlierFolders = listCopyFolders(root)
  // A killed run has left what it had of its copy.
  earlierFolders.filter((folder) => existsSync(join(folder, UNFINISHED_NAME))).forEach(removeFolder)

  const folder = mkdtempSync(join(root, 'migration-'))
  try {
    writeDurable(join(folder, UNFINISHED_NAME), '')
    const { sha256 } = writeCopy(db, sourcePath, folder)
    const equalFolder = earlierFolders.find((earlier) => holdsCopy(earlier, sourcePath, sha256))
    if (equalFolder) removeFolder(folder)
    else rmSync(join(folder, UNFINISHED_NAME))
    return join(equalFolder ?? folder, COPY_NAME)
  } catch (error) {
    removeFolder(folder)
    throw error
  }
}

function listCopyFolders(root: string): string[] {
  return readdirSync(root)
    .filter((name) => name.startsWith('migration-'))
    .map((name) => join(root, name))
}

function removeFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true })
  } catch {
    // Another program looks at the files just now; the next run tries again.
  }
}

function writeCopy(db: DatabaseSync, sourcePath: string, folder: string): RecoveryCopyManifest {
  const copyPath = join(folder, COPY_NAME)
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
  writeDurable(join(folder, MANIFEST_NAME), JSON.stringify(manifest, null, 2))
  return manifest
}

/** Whether the folder holds a whole copy of the very same books. */
function holdsCopy(folder: string, sourcePath: string, sha256: string): boolean {
  try {
    const manifest = JSON.parse(readFileSync(join(folder, MANIFEST_NAME), 'utf8'))
    return (
      manifest.sourcePath === sourcePath &&
      manifest.sha256 === sha256 &&
      computeFileSha256(join(folder, COPY_NAME)) === sha256
    )
  } catch {
    // Something is missing in the folder: it is no copy to rely on.
    return false
  }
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
