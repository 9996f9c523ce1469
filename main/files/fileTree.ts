import { createHash } from 'node:crypto'
import { closeSync, fsyncSync, lstatSync, openSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { resolveContainedPath } from './containedPath.ts'
import { computeFileSha256 } from './fileIntegrity.ts'

/** Every entry below a folder by its path, with the SHA-256 of a file or the word "directory". */
export type TreeInventory = Record<string, string>

export interface TreeEntry {
  /** Relative to the root, with slashes; empty for the root itself. */
  path: string
  absolutePath: string
  isDirectory: boolean
  size: number
}

/** A SHA-256 over the names, sizes and contents of a file or folder. It stays the same when the tree moves. */
export function treeDigest(rootPath: string): string {
  return fingerprintTree(rootPath).digest
}

export function fingerprintTree(rootPath: string): { digest: string; inventory: TreeInventory } {
  const hash = createHash('sha256')
  // Without a prototype, so that a file named __proto__ is listed like any other.
  const inventory: TreeInventory = Object.create(null)
  for (const { path, absolutePath, isDirectory, size } of walkTree(rootPath)) {
    // Published names must be fit for every system that the files may be taken to.
    if (path) resolveContainedPath(rootPath, path)
    if (isDirectory) {
      hash.update(JSON.stringify(['directory', path]))
      inventory[path] = 'directory'
    } else {
      const contentHash = computeFileSha256(absolutePath)
      hash.update(JSON.stringify(['file', path, size])).update(contentHash, 'hex')
      inventory[path] = contentHash
    }
  }
  delete inventory['']
  return { digest: hash.digest('hex'), inventory }
}

/** A folder before its contents, names in the order of their characters' codes. Links end the walk. */
export function* walkTree(rootPath: string, path = ''): Generator<TreeEntry> {
  const absolutePath = join(rootPath, path)
  const entry = lstatSync(absolutePath)
  if (entry.isSymbolicLink()) throw new Error('产物包含链接')
  if (!entry.isFile() && !entry.isDirectory()) throw new Error('产物包含特殊文件')
  yield { path, absolutePath, isDirectory: entry.isDirectory(), size: entry.size }
  if (!entry.isDirectory()) return
  for (const name of readdirSync(absolutePath).sort())
    yield* walkTree(rootPath, path ? `${path}/${name}` : name)
}

/** Returns once all names and contents of the tree are on the disk, so that a power cut cannot lose them. */
export function flushTree(rootPath: string): void {
  for (const { absolutePath, isDirectory } of walkTree(rootPath)) {
    if (isDirectory) flushFolder(absolutePath)
    else flushFile(absolutePath)
  }
}

/** Puts the names in a folder on the disk, after a file has come into it or was renamed. */
export function flushFolder(folderPath: string): void {
  try {
    flushFile(folderPath)
  } catch {
    // Some network drives cannot do it, and keep their files all the same.
  }
}

function flushFile(filePath: string): void {
  let file: number
  try {
    // Windows flushes a file only for those who may write it.
    file = openSync(filePath, process.platform === 'win32' ? 'r+' : 'r')
  } catch {
    // A write-protected file is left to the system to flush, and so is every folder on Windows.
    return
  }
  try {
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}
