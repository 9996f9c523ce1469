import { randomBytes } from 'node:crypto'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { findLinkOnWay } from '../files/containedPath.ts'
import { switchLockPath, withDatabaseReplacementLock } from '../files/databaseSwitch/switchLock.ts'
import { copyDurable } from '../files/durableFile.ts'
import { retryWhileBusy, retryWhileRead } from '../files/retryWhileBusy.ts'

export interface DatabasePathOptions {
  userDataPath: string
  isDevelopment: boolean
  executablePath?: string
  installDirectory?: string
}

export interface DatabaseLocation {
  targetPath: string
  targetDirectory: string
  /** The database of an older version that was copied in. */
  legacyPath: string | null
  migrated: boolean
  migratedFiles: string[]
}

const PRIMARY_DATABASE_FILE_NAME = 'zelk-accounting.db'
const RUNTIME_DATABASE_DIRECTORY_NAME = 'data'
/** A database on the disk. The journal is there only after a crash, and takes back what was half written. */
const SQLITE_SIDECAR_SUFFIXES = ['', '-wal', '-shm', '-journal']

/** How long a second start waits while the first one copies an older database in. */
const TAKEOVER_WAIT_MS = 60_000

export function ensurePrimaryDatabasePath(options: DatabasePathOptions): DatabaseLocation {
  const location = ensureRuntimeDatabasePath(PRIMARY_DATABASE_FILE_NAME, options)
  refuseWriteProtected(location.targetPath)
  return location
}

/** SQLite would open it all the same, and give what it makes beside it the same protection, for good. */
export function refuseWriteProtected(databasePath: string): void {
  for (const path of SQLITE_SIDECAR_SUFFIXES.map((suffix) => databasePath + suffix)) {
    try {
      accessSync(path, constants.W_OK)
    } catch (cause) {
      // Another process may be closing the books. Windows lets nobody look at a file that is just being deleted.
      if ((cause as NodeJS.ErrnoException).code === 'ENOENT' || !existsSync(path)) continue
      throw new Error(`账簿文件不能写入：${path}。请取消它的只读属性，或检查权限后重试。`, { cause })
    }
  }
}

/** The database file to open, in a folder that can be written; an older version's database is copied in. */
function ensureRuntimeDatabasePath(fileName: string, options: DatabasePathOptions): DatabaseLocation {
  const targetDirectory = getRuntimeDatabaseDirectory(options)
  const targetPath = join(targetDirectory, fileName)
  refuseLinks(targetPath, options.userDataPath)
  ensureWritableDirectory(targetDirectory)
  // SQLite locks such a file for reading only: an import could replace the books while a window has them open.
  refuseWriteProtected(switchLockPath(targetPath))
  const location = { targetPath, targetDirectory, legacyPath: null, migrated: false, migratedFiles: [] }
  if (options.isDevelopment || existsSync(targetPath)) return location
  const legacyPath = findLegacyDatabase(targetPath, { fileName, options })
  if (!legacyPath) return location
  return { ...location, ...takeOverDatabase(legacyPath, targetPath) }
}

/**
 * Behind a link, the locks that keep an import from replacing open books would lie in one folder, and the books in
 * another.
 */
function refuseLinks(databasePath: string, userDataPath: string): void {
  const link = findLink(databasePath)
  if (!link) return
  // A disk that isn't connected, as a rule.
  if (!existsSync(link)) throw new Error(`链接所指的位置不存在：${link}。请先连接账簿所在的磁盘。`)
  // The file's own log may lie beside it, and holds the latest bookings.
  throw new Error(
    `不能通过链接打开账簿：${link}。请把链接所指的内容连同旁边以同一名称开头的文件移回原处；如需存放在其他磁盘，可以把整个数据文件夹 ${userDataPath} 改为链接。`,
  )
}

function findLink(path: string): string | undefined {
  try {
    return findLinkOnWay(path)
  } catch {
    // The look at the folder that follows says what is wrong with it.
    return undefined
  }
}

/** Two starts after a double click must not copy over each other, nor over the first bookings. */
function takeOverDatabase(legacyPath: string, targetPath: string): Partial<DatabaseLocation> {
  return retryWhileBusy(TAKEOVER_WAIT_MS, () => {
    if (existsSync(targetPath)) return {}
    return withDatabaseReplacementLock(targetPath, () => {
      if (existsSync(targetPath)) return {}
      return { legacyPath, migrated: true, migratedFiles: copyDatabase(legacyPath, targetPath) }
    })
  })
}

function getRuntimeDatabaseDirectory({ userDataPath, isDevelopment }: DatabasePathOptions): string {
  return isDevelopment ? userDataPath : join(userDataPath, RUNTIME_DATABASE_DIRECTORY_NAME)
}

function getLegacyDatabasePath(
  fileName: string,
  userDataPath: string,
  isDevelopment: boolean,
): string | null {
  return isDevelopment ? null : join(userDataPath, fileName)
}

function ensureWritableDirectory(directory: string): void {
  const probe = join(
    directory,
    `.zelk-write-test-${process.pid}-${Date.now()}-${randomBytes(4).toString('hex')}.tmp`,
  )
  try {
    // Every client's figures and the hashes of all passwords lie here: other accounts of the machine stay out.
    mkdirSync(directory, { recursive: true, mode: 0o700 })
    writeFileSync(probe, 'ok')
    retryWhileRead(() => rmSync(probe))
  } catch (cause) {
    removeQuietly(probe)
    if ((cause as NodeJS.ErrnoException).code === 'ENOSPC') {
      throw new Error(`磁盘空间不足：${directory}。请腾出空间后重试。`, { cause })
    }
    throw new Error(
      `数据库目录不可写：${directory}。请检查当前用户数据目录权限，例如 %APPDATA%\\zelk-app。`,
      { cause },
    )
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // The caller reports why the folder cannot be written.
  }
}

/** Of the databases at the older places the one that was written last; the user's own wins a tie. */
function findLegacyDatabase(
  targetPath: string,
  { fileName, options }: { fileName: string; options: DatabasePathOptions },
): string | undefined {
  const install = resolveInstallDirectory(options)
  return [
    getLegacyDatabasePath(fileName, options.userDataPath, options.isDevelopment),
    install && join(install, RUNTIME_DATABASE_DIRECTORY_NAME, fileName),
  ]
    .filter((path) => path && resolve(path) !== resolve(targetPath) && existsSync(path))
    .map((path) => ({ path: path as string, changedAt: lastChange(path as string) }))
    .sort((a, b) => b.changedAt - a.changedAt)[0]?.path
}

function resolveInstallDirectory({ installDirectory, executablePath }: DatabasePathOptions): string | null {
  if (installDirectory) return installDirectory.trim() ? resolve(installDirectory.trim()) : null
  const executable = executablePath ?? process.execPath
  return executable.trim() ? dirname(resolve(executable)) : null
}

function lastChange(databasePath: string): number {
  return Math.max(
    ...SQLITE_SIDECAR_SUFFIXES.map((suffix) => databasePath + suffix)
      .filter((path) => existsSync(path))
      .map((path) => statSync(path).mtimeMs),
  )
}

/** The main file appears last and whole: whoever sees it may open it. */
function copyDatabase(fromPath: string, toPath: string): string[] {
  const changedAt = lastChange(fromPath)
  const sidecars = SQLITE_SIDECAR_SUFFIXES.slice(1)
  for (const suffix of sidecars) rmSync(toPath + suffix, { force: true })
  const copied = sidecars.filter((suffix) => existsSync(fromPath + suffix))
  for (const suffix of copied) copyDurable(fromPath + suffix, toPath + suffix)
  copyDurable(fromPath, `${toPath}.incoming`)
  // The older version is still at work: a copy of half a change would be damaged.
  if (lastChange(fromPath) !== changedAt) throw new Error('原数据库正在被使用，请先退出旧版本程序后重试')
  renameSync(`${toPath}.incoming`, toPath)
  return ['', ...copied].map((suffix) => toPath + suffix)
}
