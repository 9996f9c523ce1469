import type { DatabaseSync } from 'node:sqlite'

// The texts below end up in every database file and are compared with it on each start: never edit them.

/** Step 3: each user gets a revision that ends the sessions issued before a change of their rights. */
export function migrateAuthRevision(db: DatabaseSync): void {
  db.exec(`
ALTER TABLE users ADD COLUMN auth_revision INTEGER NOT NULL DEFAULT 1 CHECK(auth_revision >= 1);
ALTER TABLE users ADD COLUMN is_enabled INTEGER NOT NULL DEFAULT 1 CHECK(is_enabled IN (0, 1));
CREATE TABLE auth_sessions (
  token_hash TEXT PRIMARY KEY CHECK(length(token_hash) = 64),
  user_id INTEGER NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  auth_revision INTEGER NOT NULL CHECK(auth_revision >= 1),
  created_at TEXT NOT NULL
);
CREATE INDEX idx_auth_sessions_user ON auth_sessions(user_id);
CREATE TRIGGER users_security_revision
AFTER UPDATE OF username, password_hash, permissions, is_admin, is_enabled ON users
WHEN OLD.username IS NOT NEW.username OR OLD.password_hash IS NOT NEW.password_hash OR OLD.permissions IS NOT NEW.permissions OR OLD.is_admin IS NOT NEW.is_admin OR OLD.is_enabled IS NOT NEW.is_enabled
BEGIN
  UPDATE users SET auth_revision = OLD.auth_revision + 1 WHERE id = NEW.id;
  DELETE FROM auth_sessions WHERE user_id = NEW.id;
END;
CREATE TRIGGER ledger_access_insert_revision
AFTER INSERT ON user_ledger_permissions
BEGIN
  UPDATE users SET auth_revision = auth_revision + 1 WHERE id = NEW.user_id;
  DELETE FROM auth_sessions WHERE user_id = NEW.user_id;
END;
CREATE TRIGGER ledger_access_delete_revision
AFTER DELETE ON user_ledger_permissions
BEGIN
  UPDATE users SET auth_revision = auth_revision + 1 WHERE id = OLD.user_id;
  DELETE FROM auth_sessions WHERE user_id = OLD.user_id;
END;
CREATE TRIGGER ledger_access_update_revision
AFTER UPDATE OF user_id, ledger_id ON user_ledger_permissions
WHEN OLD.user_id IS NOT NEW.user_id OR OLD.ledger_id IS NOT NEW.ledger_id
BEGIN
  UPDATE users SET auth_revision = auth_revision + 1 WHERE id IN (OLD.user_id, NEW.user_id);
  DELETE FROM auth_sessions WHERE user_id IN (OLD.user_id, NEW.user_id);
END;
`)
}

const FILE_OPERATION_COMMIT_SQL = `CREATE TABLE IF NOT EXISTS file_operation_commits (
  operation_id TEXT PRIMARY KEY,
  journal_id TEXT NOT NULL,
  request_hash TEXT NOT NULL,
  result_digest TEXT NOT NULL,
  committed_at TEXT NOT NULL DEFAULT (datetime('now'))
)`

/** Step 4: the markers that tell after a crash whether a file operation had reached the books. */
export function migrateFileOperationCommits(db: DatabaseSync): void {
  db.exec(FILE_OPERATION_COMMIT_SQL)
}

/** Step 5: the order in which the operation log is read. */
export function migrateAuditLogIndex(db: DatabaseSync): void {
  db.exec(`CREATE INDEX IF NOT EXISTS idx_operation_logs_audit_time
ON operation_logs(julianday(created_at) DESC, id DESC)`)
}

/** Step 6: electronic vouchers remember their last error and lead to one voucher at most. */
export function migrateElectronicVoucherWorkflow(db: DatabaseSync): void {
  const hasLastError = db
    .prepare(`SELECT 1 FROM pragma_table_xinfo('electronic_voucher_records') WHERE name = 'last_error'`)
    .get()
  if (!hasLastError) db.exec('ALTER TABLE electronic_voucher_records ADD COLUMN last_error TEXT DEFAULT NULL')
  db.exec(`CREATE UNIQUE INDEX IF NOT EXISTS idx_electronic_voucher_source_once
ON voucher_source_links(source_record_id) WHERE source_type = 'electronic_voucher'`)
}
