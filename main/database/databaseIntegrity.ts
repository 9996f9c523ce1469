import type { DatabaseSync } from 'node:sqlite'
import { sqliteErrorCode } from '../runtime/sqliteErrors.ts'

/** As much of the file as SQLite maps at most; it lowers the figure to its own limit. */
const MAPPED_BYTES = 2 ** 40

/** Fails when SQLite finds damage in the file, or a row whose parent is missing. Changes nothing. */
export function checkDatabaseIntegrity(db: DatabaseSync): void {
  withMappedFile(db, () => {
    const findings = runQuickCheck(db)
    if (findings.length !== 1 || findings[0]!.quick_check !== 'ok') {
      throw new Error(`数据库 quick_check 失败：${JSON.stringify(findings)}`)
    }
    const orphans = listOrphans(db)
    if (orphans !== '[]') throw new Error(`数据库外键校验失败：${orphans}`)
  })
}

function runQuickCheck(db: DatabaseSync): Record<string, unknown>[] {
  try {
    return db.prepare('PRAGMA quick_check').all()
  } catch (error) {
    // Some damage stops the check itself: that is a finding too.
    if (sqliteErrorCode(error) !== 'SQLITE_CORRUPT') throw error
    return [{ quick_check: (error as Error).message }]
  }
}

/** SQLite writes the JSON, because row ids can be larger than JavaScript's numbers are exact. */
function listOrphans(db: DatabaseSync): string {
  const row = db
    .prepare(
      `SELECT json_group_array(json_object('table', "table", 'rowid', "rowid", 'parent', parent, 'fkid', fkid))
         AS orphans FROM pragma_foreign_key_check`,
    )
    .get()
  return row!.orphans as string
}

/** The checks read the whole file once; mapped into memory it is read several times faster. */
function withMappedFile(db: DatabaseSync, check: () => void): void {
  // A database in memory has no such setting.
  const before = db.prepare('PRAGMA mmap_size').get()?.mmap_size
  if (before !== undefined) db.exec(`PRAGMA mmap_size = ${MAPPED_BYTES}`)
  try {
    check()
  } finally {
    if (before !== undefined) db.exec(`PRAGMA mmap_size = ${before}`)
  }
}
