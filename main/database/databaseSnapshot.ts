import { constants, copyFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createProcessFolder, listAbandonedFolders } from '../../platform/processFolders.ts'
import { computeFileSha256 } from '../files/fileIntegrity.ts'

/** How a file is copied, and the digest of what must not change meanwhile. */
export interface FileCopier {
  digest(path: string): string
  copy(fromPath: string, toPath: string): void
}

export interface DatabaseCopiers {
  main: FileCopier
  log: FileCopier
}

const ATTEMPTS = 3
const FOLDER_PREFIX = 'zelk-schema-preflight-'

const WHOLE_FILE: FileCopier = {
  digest: computeFileSha256,
  // File systems that can share the blocks of a copy take no time for it.
  copy: (fromPath, toPath) => copyFileSync(fromPath, toPath, constants.COPYFILE_FICLONE),
}

/**
 * Hands over a copy of a database that nobody changes, and removes it afterwards. The source is read as plain
 * files, so that SQLite writes nothing beside it; this process must not have it open.
 */
export function withDatabaseSnapshot<Result>(
  sourcePath: string,
  inspect: (copyPath: string) => Result,
  copiers: DatabaseCopiers = { main: WHOLE_FILE, log: WHOLE_FILE },
): Result {
  removeAbandonedCopies()
  const folder = createProcessFolder(FOLDER_PREFIX)
  const copyPath = join(folder, 'database.sqlite')
  try {
    for (let attempt = 1; attempt <= ATTEMPTS; attempt += 1) {
      if (copyUnchanged(sourcePath, copyPath, copiers)) return inspect(copyPath)
    }
    throw new Error('数据库正在变化，无法取得稳定校验副本；请关闭其他实例后重试')
  } finally {
    removeCopy(folder)
  }
}

function removeCopy(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  } catch {
    // On Windows a virus scanner may still read it, which says nothing of the books. A later process removes it.
  }
}

/** A process that was killed has left its copy of the books behind. */
function removeAbandonedCopies(): void {
  for (const folder of listAbandonedFolders(FOLDER_PREFIX)) {
    try {
      rmSync(folder, { recursive: true })
    } catch {
      // Another start was quicker.
    }
  }
}

/** Copies the file and its write-ahead log, and says whether both stood still meanwhile. */
function copyUnchanged(sourcePath: string, copyPath: string, { main, log }: DatabaseCopiers): boolean {
  const members = [
    { source: sourcePath, copy: copyPath, copier: main },
    { source: `${sourcePath}-wal`, copy: `${copyPath}-wal`, copier: log },
  ]
  const before = members.map(({ source, copier }) => digestIfPresent(source, copier))
  if (before[0] === undefined) throw new Error('数据库源文件不存在，无法创建校验副本')
  for (const { source, copy, copier } of members) {
    rmSync(copy, { force: true })
    // The last process that closes the books takes their log away: that is a change too.
    unlessMissing(() => copier.copy(source, copy))
  }
  return members.every(
    ({ source, copy, copier }, index) =>
      digestIfPresent(source, copier) === before[index] && digestIfPresent(copy, copier) === before[index],
  )
}

function digestIfPresent(path: string, copier: FileCopier): string | undefined {
  return unlessMissing(() => copier.digest(path))
}

function unlessMissing<Result>(read: () => Result): Result | undefined {
  try {
    return read()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
