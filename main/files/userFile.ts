import { randomBytes } from 'node:crypto'
import { accessSync, constants, createWriteStream, lstatSync, realpathSync, rmSync } from 'node:fs'
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { Writable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { findUnfitWindowsName } from '../../shared/windowsNames.ts'
import { invalid } from '../runtime/commandError.ts'
import { blameFile } from '../runtime/explainError.ts'
import type { UserData } from '../runtime/runtimeContext.ts'
import { withoutLinks } from '../runtime/withoutLinks.ts'
import { ensureDirectory } from './fileIntegrity.ts'
import { renameEntry } from './renameEntry.ts'

/** The whole contents, or what writes them piece by piece. That may end the stream, or leave it open. */
export type FileContents = string | Uint8Array | ((stream: Writable) => Promise<void>)

/**
 * Writes a file whose path a user has named, with the folders above it. It appears whole or not at all: after a
 * failure an earlier file of that name is as it was.
 */
export async function writeUserFile(
  runtime: UserData,
  filePath: string,
  contents: FileContents,
): Promise<void> {
  assertUsablePlace(runtime, filePath)
  const target = realPathOf(filePath)
  const earlier = lstatSync(target, { throwIfNoEntry: false })
  if (earlier && !earlier.isFile()) throw new Error(`无法写入 ${filePath}：该位置已有同名的文件夹或特殊文件`)
  // Resolved, "reports/" would become a file named reports.
  if (filePath.endsWith('/') || filePath.endsWith(sep))
    throw new Error(`无法写入 ${filePath}：路径中缺少文件名`)
  // A rename would go over a file that its owner has write-protected.
  if (earlier) accessSync(target, constants.W_OK)

  ensureDirectory(dirname(target))
  // Short, since the target's own name may be as long as a name can be.
  const temporary = join(dirname(target), `.${randomBytes(5).toString('hex')}.tmp`)
  try {
    await writeNewFile(temporary, contents, earlier?.mode)
    renameEntry(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw blameFile(error, filePath, temporary)
  }
}

/** For every file or folder that a user names to be written. */
export function assertUsablePlace(runtime: UserData, path: string): void {
  if (process.platform === 'win32') assertWindowsNames(path)
  assertOutsideUserData(runtime, path)
}

/** The books and all that belongs to them lie there: no export may go over any of it. */
function assertOutsideUserData({ userDataPath }: UserData, filePath: string): void {
  const comparable = (path: string) =>
    process.platform === 'darwin' ? realPathOf(path).toLowerCase() : realPathOf(path)
  const way = relative(comparable(userDataPath), comparable(filePath))
  if (way.split(sep)[0] === '..' || isAbsolute(way)) return
  throw invalid('不能把文件保存到应用的数据目录中，请选择其他位置', { filePath })
}

/** Windows refuses only some of them: "A:B.xlsx" names a hidden stream of a file A, and "nul" a device. */
function assertWindowsNames(filePath: string): void {
  const name = findUnfitWindowsName(filePath)
  if (name === undefined) return
  throw invalid(
    `Windows 不允许使用名称“${name}”：不能含有 < > : " | ? *，不能以句点或空格结尾，也不能是 CON、NUL 等设备名`,
    { filePath },
  )
}

/** The system's own answer also knows the short names and the substituted drives of Windows. */
function realPathOf(path: string): string {
  return withoutLinks(resolve(path), realpathSync.native)
}

async function writeNewFile(path: string, contents: FileContents, mode?: number): Promise<void> {
  const stream = createWriteStream(path, { flags: 'wx', mode, flush: true })
  const closed = new Promise<void>((done) => stream.once('close', done))
  async function fill() {
    if (typeof contents === 'function') await contents(stream)
    else stream.write(contents)
    if (!stream.writableEnded) stream.end()
  }
  try {
    // Side by side: on a full disk a writer may wait for the stream for ever.
    await Promise.all([finished(stream), fill()])
  } finally {
    // Windows neither renames nor removes an open file.
    stream.destroy()
    await closed
  }
}
