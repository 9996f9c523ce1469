import { randomUUID } from 'node:crypto'
import { DatabaseSync } from 'node:sqlite'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { makeWritesDurable } from '../../database/durableWrites.ts'
import { enableWriteAheadLog } from '../../database/writeAheadLog.ts'

const JOURNAL_VERSION = 1
const BUSY_TIMEOUT_MS = 5000

/**
 * Operations that need a recovery or a person. Index and query share this text: with other words SQLite would
 * read all operations at every start.
 */
export const IS_UNSETTLED_SQL = `state <> 'succeeded'
  AND NOT (state = 'failed' AND compensation IN ('completed', 'not_needed'))`

const SCHEMA_SQL = `
CREATE TABLE IF NOT EXISTS operations (
  operation_id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  actor_id INTEGER NOT NULL,
  username TEXT NOT NULL,
  ledger_id INTEGER,
  request_hash TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('planned', 'running', 'succeeded', 'failed', 'recovery_required')),
  attempt INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  started_at TEXT,
  finished_at TEXT,
  error_code TEXT,
  compensation TEXT NOT NULL DEFAULT 'not_needed'
    CHECK (compensation IN ('not_needed', 'pending', 'completed', 'failed')),
  steps_json TEXT NOT NULL DEFAULT '[]',
  plan_json TEXT NOT NULL DEFAULT '{}',
  result_json TEXT
);
CREATE TABLE IF NOT EXISTS events (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  operation_id TEXT NOT NULL,
  state TEXT NOT NULL,
  created_at TEXT NOT NULL,
  error_code TEXT,
  compensation TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS idx_events_audit_time ON events (julianday(created_at) DESC, id DESC);
CREATE INDEX IF NOT EXISTS idx_events_operation ON events (operation_id, id DESC);
CREATE INDEX IF NOT EXISTS idx_operations_audit_actor ON operations (actor_id, ledger_id, kind);
CREATE INDEX IF NOT EXISTS idx_operations_unsettled ON operations (created_at, operation_id)
  WHERE ${IS_UNSETTLED_SQL};
`

/** Opens the journal's own database, a file of its own so that it outlives a replacement of the books. */
export function openJournalFile(journalPath: string): DatabaseSync {
  const db = new DatabaseSync(journalPath, { timeout: BUSY_TIMEOUT_MS })
  try {
    const version = db.prepare('PRAGMA user_version').get()?.user_version
    if (version !== 0 && version !== JOURNAL_VERSION) throw new Error('不支持的文件操作记录版本')
    enableWriteAheadLog(db)
    makeWritesDurable(db)
    auditedTransaction(db, () => {
      db.exec(SCHEMA_SQL)
      db.prepare(`INSERT OR IGNORE INTO metadata (key, value) VALUES ('journal_id', ?)`).run(randomUUID())
      // Setting the version writes to the disk even when it stays the same, and every start comes by here.
      if (version !== JOURNAL_VERSION) db.exec(`PRAGMA user_version = ${JOURNAL_VERSION}`)
    })
    return db
  } catch (error) {
    db.close()
    throw error
  }
}
