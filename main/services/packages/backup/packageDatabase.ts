import { toNamespacedPath } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { getColumnNames } from '../../../database/migrations/migrationSchema.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../../../database/schema.ts'
import { blameDatabaseFile } from '../../../runtime/sqliteErrors.ts'
import { LOCKED_PASSWORD_HASH } from '../../../security/password.ts'
import { LEDGER_TABLES, type LedgerTable } from './ledgerTables.ts'

/** The indexes of a large ledger grow in many places at once. */
const CACHE_KIB = 64 * 1024

/**
 * Opens a database file that nobody else knows of yet, and closes it as one file without a log. It is thrown away
 * after a failure and flushed when it is published, so that it needs no flushes of its own. Nor does its journal touch
 * the disk: on Windows a virus scanner that still reads the file keeps it there, and SQLite would undo what was written.
 */
export function withPrivateDatabase<Result>(path: string, action: (db: DatabaseSync) => Result): Result {
  const db = openPrivateDatabase(path)
  try {
    db.exec(`PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY; PRAGMA cache_size = -${CACHE_KIB}`)
    return action(db)
  } finally {
    db.close()
  }
}

function openPrivateDatabase(path: string): DatabaseSync {
  try {
    return new DatabaseSync(toNamespacedPath(path), { timeout: 5000 })
  } catch (error) {
    throw blameDatabaseFile(error, path)
  }
}

/**
 * Fills a new database with one ledger of the books, as they stood at one moment, and with the users and settings.
 * Nothing else ever gets into the file: no other client's row, no session and no password. Answers the number of
 * vouchers.
 */
export function writeLedgerDatabase(db: DatabaseSync, sourcePath: string, ledgerId: number): number {
  // The finished file is checked as a whole, which is quicker than a look-up for each row.
  db.exec('PRAGMA foreign_keys = OFF; BEGIN')
  createCurrentSchema(db)
  db.exec(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION}; COMMIT`)
  db.prepare('ATTACH ? AS books').run(toNamespacedPath(sourcePath))
  // Not immediate: that would bar everybody else from saving meanwhile.
  db.exec('BEGIN')
  const copy = (table: string, condition: string) =>
    db.prepare(`INSERT INTO main.${table} SELECT * FROM books.${table} WHERE ${condition}`)
  if (copy('ledgers', 'id = ?').run(ledgerId).changes === 0) throw new Error('账套不存在')
  let voucherCount = 0
  for (const table of LEDGER_TABLES) {
    const { changes } = copy(table.name, conditionOf(table)).run(...(table.belongsThrough ? [] : [ledgerId]))
    if (table.name === 'vouchers') voucherCount = Number(changes)
  }
  // Before the users, whose revisions each new grant would count up.
  copy('user_ledger_permissions', 'ledger_id = ?').run(ledgerId)
  const userValues = getColumnNames(db, 'users').map((name) => (name === 'password_hash' ? '?' : name))
  db.prepare(`INSERT INTO main.users SELECT ${userValues.join(', ')} FROM books.users`).run(
    LOCKED_PASSWORD_HASH,
  )
  for (const table of ['user_preferences', 'system_settings']) copy(table, 'TRUE').run()
  db.exec('COMMIT; DETACH books')
  return voucherCount
}

/** Looks into the finished file anew: what the connection that wrote it has seen need not have reached the disk. */
export function assertHoldsLedger(
  path: string,
  { ledgerId, voucherCount }: { ledgerId: number; voucherCount: number },
): void {
  const db = new DatabaseSync(toNamespacedPath(path), { readOnly: true, timeout: 5000 })
  try {
    const ledger = db
      .prepare('SELECT (SELECT count(*) FROM vouchers) AS voucherCount FROM ledgers WHERE id = ?')
      .get(ledgerId)
    if (ledger?.voucherCount !== voucherCount) throw new Error('账套或凭证缺失')
  } catch (cause) {
    throw new Error('备份文件没有完整写入磁盘，请重新备份', { cause })
  } finally {
    db.close()
  }
}

/** Both forms go through an index, so that other ledgers cost nothing, and bring the rows nearly in their order. */
function conditionOf({ name, belongsThrough, references }: LedgerTable): string {
  if (!belongsThrough) return `id IN (SELECT id FROM books.${name} WHERE ledger_id = ?)`
  return `${belongsThrough} IN (SELECT id FROM main.${references![belongsThrough]!.table})`
}
