import { INEXACT_SUM_MESSAGE } from '../../shared/money.ts'

/**
 * SQLite's result codes by name. Node.js reports every SQLite error under one code of its own and hands the
 * real one over as a number.
 */
const PRIMARY_CODES: Record<number, string> = {
  1: 'SQLITE_ERROR',
  2: 'SQLITE_INTERNAL',
  3: 'SQLITE_PERM',
  4: 'SQLITE_ABORT',
  5: 'SQLITE_BUSY',
  6: 'SQLITE_LOCKED',
  7: 'SQLITE_NOMEM',
  8: 'SQLITE_READONLY',
  9: 'SQLITE_INTERRUPT',
  10: 'SQLITE_IOERR',
  11: 'SQLITE_CORRUPT',
  12: 'SQLITE_NOTFOUND',
  13: 'SQLITE_FULL',
  14: 'SQLITE_CANTOPEN',
  15: 'SQLITE_PROTOCOL',
  17: 'SQLITE_SCHEMA',
  18: 'SQLITE_TOOBIG',
  19: 'SQLITE_CONSTRAINT',
  20: 'SQLITE_MISMATCH',
  21: 'SQLITE_MISUSE',
  22: 'SQLITE_NOLFS',
  23: 'SQLITE_AUTH',
  25: 'SQLITE_RANGE',
  26: 'SQLITE_NOTADB',
}

const EXTENDED_CODES: Record<number, string> = {
  261: 'SQLITE_BUSY_RECOVERY',
  517: 'SQLITE_BUSY_SNAPSHOT',
  773: 'SQLITE_BUSY_TIMEOUT',
  275: 'SQLITE_CONSTRAINT_CHECK',
  787: 'SQLITE_CONSTRAINT_FOREIGNKEY',
  1299: 'SQLITE_CONSTRAINT_NOTNULL',
  1555: 'SQLITE_CONSTRAINT_PRIMARYKEY',
  1811: 'SQLITE_CONSTRAINT_TRIGGER',
  2067: 'SQLITE_CONSTRAINT_UNIQUE',
}

/** What the system did to a database file, by SQLite's primary code. */
const FILE_TROUBLES: Record<number, string> = {
  8: '数据库文件不能写入，请检查只读属性和权限',
  10: '读写磁盘出错，请检查磁盘后重试',
  14: '无法打开数据库文件，请检查它是否存在及其权限',
}

/** The text code of an SQLite error, such as "SQLITE_BUSY"; undefined for every other error. */
export function sqliteErrorCode(error: unknown): string | undefined {
  const number = resultCodeOf(error)
  if (number === undefined) return undefined
  // The low byte of an extended code is its primary code.
  return EXTENDED_CODES[number] ?? PRIMARY_CODES[number & 0xff] ?? 'SQLITE_ERROR'
}

/** Whether another connection holds a lock that stood in the way, so that a later try may succeed. */
export function isSqliteBusy(error: unknown): boolean {
  const number = resultCodeOf(error)
  return number !== undefined && (number & 0xff) === 5
}

/** Whether the file makes no sense in places (11) or as a whole (26). */
function isDamagedFile(error: unknown): boolean {
  const number = resultCodeOf(error)
  return number !== undefined && [11, 26].includes(number & 0xff)
}

/** Whether there was no room left: for the books (13), or for the memory that their readers share (4874). */
export function isSqliteDiskFull(error: unknown): boolean {
  const number = resultCodeOf(error)
  return number === 13 || number === 4874
}

/** Whether a sum of amounts has passed even the 64 bits in which SQLite adds. */
function isSumTooLarge(error: unknown): boolean {
  return resultCodeOf(error) === 1 && (error as Error).message === 'integer overflow'
}

/**
 * For the small databases beside the books, which hold locks and what file operations have done. SQLite names no file,
 * and without its name a damaged one would be taken for the books.
 */
export function withSideFile<Result>(path: string, action: () => Result): Result {
  try {
    return action()
  } catch (error) {
    throw blameDatabaseFile(error, path, { isSideFile: true })
  }
}

/** Lets a failure of SQLite name its file. */
export function blameDatabaseFile(error: unknown, path: string, { isSideFile = false } = {}): unknown {
  return resultCodeOf(error) === undefined ? error : Object.assign(error as Error, { path, isSideFile })
}

/** What the user can do about it, where that is possible at all. */
export function explainSqliteError(error: unknown): string | undefined {
  const { path, isSideFile } = error as { path?: string; isSideFile?: boolean }
  if (isSqliteBusy(error)) return '账簿正被其他程序使用，请稍后重试'
  if (isSqliteDiskFull(error)) return '磁盘空间不足，未保存任何更改，请腾出空间后重试'
  if (isDamagedFile(error)) {
    if (isSideFile) return `文件已损坏：${path}。其中没有账目，请退出程序，把它移到别处后重试`
    return '数据库文件已损坏，无法读取，请使用完好的备份'
  }
  const reason = FILE_TROUBLES[(resultCodeOf(error) ?? 0) & 0xff]
  if (reason) return path ? `${reason}：${path}` : reason
  if (isSumTooLarge(error)) return INEXACT_SUM_MESSAGE
  return undefined
}

function resultCodeOf(error: unknown): number | undefined {
  if (!(error instanceof Error)) return undefined
  const { code, errcode } = error as { code?: unknown; errcode?: unknown }
  return code === 'ERR_SQLITE_ERROR' && typeof errcode === 'number' ? errcode : undefined
}
