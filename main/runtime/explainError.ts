import { statSync } from 'node:fs'
import { dirname } from 'node:path'
import { findFileErrorReason } from '../../platform/fileErrorText.ts'
import { explainSqliteError, isSqliteDiskFull } from './sqliteErrors.ts'

/** How the systems refuse a hard link on a memory stick or a network drive. */
export const NO_HARD_LINKS = ['EPERM', 'ENOTSUP', 'ENOSYS', 'EISDIR', 'EINVAL']

/** What went wrong, for the user: troubles of the disk and the database in Chinese, all else in its own words. */
export function explainError(thrown: unknown, fallback = '未知错误'): string {
  if (!(thrown instanceof Error)) return fallback
  return explainSqliteError(thrown) ?? explainFileError(thrown) ?? thrown.message
}

/** Whether a full disk is behind the failure, whoever reports it. */
export function isOutOfRoom(thrown: unknown): boolean {
  if (!(thrown instanceof Error)) return false
  const { code = '', cause } = thrown as NodeJS.ErrnoException
  return ['ENOSPC', 'EDQUOT'].includes(code) || isSqliteDiskFull(thrown) || isOutOfRoom(cause)
}

function explainFileError(error: NodeJS.ErrnoException): string | undefined {
  const { code = '', syscall = '' } = error
  const { dest } = error as { dest?: string }
  if (syscall === 'link' && NO_HARD_LINKS.includes(code)) {
    return `这个磁盘不支持所需的写入方式（U 盘常用的 FAT、exFAT 格式即是如此），请先保存到本机磁盘，再复制过去：${dest}`
  }
  // Of two paths the system names the source first, while it is the target that is taken or has no room.
  const path = ((isOutOfRoom(error) || code === 'EEXIST') && dest) || error.path
  const file = path && (code === 'ENOTDIR' || syscall === 'mkdir') && findFileOnWay(path)
  if (file) return `不是文件夹：${file}`
  const reason = syscall && (findFileErrorReason(error) ?? (path && `无法读写（${code}）`))
  if (!reason) return undefined
  const text = path ? `${reason}：${path}` : reason
  // This is all that Windows says of a workbook that is still open in Excel, or of books in another program.
  const mayBeOpen = error.code === 'EPERM' && (error.syscall === 'rename' || error.syscall === 'rm')
  return mayBeOpen ? `${text}（文件可能正在其他程序中打开）` : text
}

/** The file that stands where a folder is needed. The system names what was to lie below it. */
function findFileOnWay(path: string): string | undefined {
  try {
    const entry = statSync(path, { throwIfNoEntry: false })
    if (entry) return entry.isDirectory() ? undefined : path
  } catch {
    // Below a file some systems don't even look.
  }
  return dirname(path) === path ? undefined : findFileOnWay(dirname(path))
}

/** A write that fails in the middle names no file, and the name of a temporary one tells the user nothing. */
export function blameFile(error: unknown, filePath: string, temporaryPath = filePath): unknown {
  const failure = error as NodeJS.ErrnoException | null
  if (failure?.syscall && (failure.path ?? temporaryPath) === temporaryPath) failure.path = filePath
  return error
}
