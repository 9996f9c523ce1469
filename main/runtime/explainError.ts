import { findFileErrorReason } from '../../platform/fileErrorText.ts'
import { explainSqliteError, isSqliteDiskFull } from './sqliteErrors.ts'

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
  const reason = error.syscall && findFileErrorReason(error)
  if (!reason) return undefined
  // A copy that finds no room names its source first, whose disk is not the full one.
  const path = (isOutOfRoom(error) && (error as { dest?: string }).dest) || error.path
  const text = path ? `${reason}：${path}` : reason
  // This is all that Windows says of a workbook that is still open in Excel, or of books in another program.
  const mayBeOpen = error.code === 'EPERM' && (error.syscall === 'rename' || error.syscall === 'rm')
  return mayBeOpen ? `${text}（文件可能正在其他程序中打开）` : text
}

/** A write that fails in the middle names no file, and the name of a temporary one tells the user nothing. */
export function blameFile(error: unknown, filePath: string, temporaryPath = filePath): unknown {
  const failure = error as NodeJS.ErrnoException | null
  if (failure?.syscall && (failure.path ?? temporaryPath) === temporaryPath) failure.path = filePath
  return error
}
