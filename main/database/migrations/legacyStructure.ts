import type { DatabaseSync } from 'node:sqlite'
import { INDEX_SQL, TABLE_SQL } from '../baseSchema.ts'
import { archiveRows, getColumnNames, getSchemaObjects, quoteIdentifier } from './migrationSchema.ts'

type TableName = keyof typeof TABLE_SQL

const TABLE_NAMES = Object.keys(TABLE_SQL) as TableName[]

/** What a row gets, as SQL, for a column that its old table lacked. Nothing else is ever guessed. */
const LEGACY_DEFAULTS: { [Table in TableName]?: Record<string, string> } = {
  ledgers: { taxpayer_identification_number: "''" },
  vouchers: {
    deleted_from_status: 'NULL',
    posted_at: 'NULL',
    emergency_reversal_reason: 'NULL',
    emergency_reversal_by: 'NULL',
    emergency_reversal_at: 'NULL',
    reversal_approval_tag: 'NULL',
  },
  initial_balances: {
    period: '(SELECT start_period FROM ledgers WHERE ledgers.id = initial_balances.ledger_id)',
  },
  cash_flow_mappings: { counterpart_subject_code: "''", entry_direction: "'inflow'" },
  backup_packages: {
    package_type: "'system_db_snapshot_legacy'",
    package_schema_version: "'1.0'",
    manifest_path: 'NULL',
    backup_period: 'NULL',
  },
  archive_exports: { validated_at: 'NULL' },
  report_snapshots: {
    start_period: "''",
    end_period: "''",
    as_of_date: 'NULL',
    include_unposted_vouchers: '0',
    content_json: "'{}'",
  },
}

/** Non-profit ledgers once kept net assets, income and expenses under the categories of enterprises. */
const SUBJECT_CATEGORY = `CASE WHEN ledger_id NOT IN (SELECT id FROM ledgers WHERE standard_type = 'npo') THEN category
  WHEN category = 'equity' THEN 'net_assets'
  WHEN category = 'profit_loss' THEN CASE balance_direction WHEN -1 THEN 'income' ELSE 'expense' END
  ELSE category END`

/** Refuses a file from before the schema versions that holds anything those releases never created. */
export function validateLegacyObjects(db: DatabaseSync): void {
  const knownIndexes = new Set(['idx_vouchers_unique_number'])
  for (const [, name] of INDEX_SQL.matchAll(/INDEX IF NOT EXISTS (\w+)/g)) knownIndexes.add(name!)
  for (const { type, name } of getSchemaObjects(db)) {
    const isKnown =
      (type === 'table' && Object.hasOwn(TABLE_SQL, name)) || (type === 'index' && knownIndexes.has(name))
    if (!isKnown) throw new Error(`不支持的历史 schema 对象：${type} ${name}，请在副本上人工评估`)
  }
}

/** Step 1: every table of a file from before the schema versions gets its base definition, and keeps its rows. */
export function migrateLegacyStructure(db: DatabaseSync): void {
  validateLegacyObjects(db)
  const hadLedgerGrants = getColumnNames(db, 'user_ledger_permissions').length > 0
  db.exec(TABLE_SQL.migration_conflicts)
  for (const table of TABLE_NAMES) {
    const oldColumns = getColumnNames(db, table)
    if (oldColumns.length === 0) db.exec(TABLE_SQL[table])
    else rebuildTable(db, table, oldColumns)
  }
  // Before there were grants, everybody could open every ledger.
  if (!hadLedgerGrants) {
    db.exec(`INSERT INTO user_ledger_permissions (user_id, ledger_id)
      SELECT users.id, ledgers.id FROM users CROSS JOIN ledgers WHERE users.is_admin = 0`)
  }
}

function rebuildTable(db: DatabaseSync, table: TableName, oldColumns: string[]): void {
  const temporaryName = `__migration_${table}`
  const temporary = quoteIdentifier(temporaryName)
  db.exec(TABLE_SQL[table].replace(`IF NOT EXISTS ${table}`, `IF NOT EXISTS ${temporary}`))
  const newColumns = getColumnNames(db, temporaryName)
  const values = planColumnValues(table, oldColumns, newColumns)
  const carried = archiveChangedRows(db, table, oldColumns)
  db.exec(`INSERT INTO ${temporary} (${newColumns.map(quoteIdentifier).join(', ')})
    SELECT ${values.join(', ')} FROM ${table} WHERE ${carried}`)
  carryHighestId(db, table, temporaryName)
  db.exec(`DROP TABLE ${table}; ALTER TABLE ${temporary} RENAME TO ${table}`)
}

/** The SQL value of each new column for a row of the old table. */
function planColumnValues(table: TableName, oldColumns: string[], newColumns: string[]): string[] {
  const defaults = LEGACY_DEFAULTS[table] ?? {}
  const unknown = oldColumns.filter((name) => !newColumns.includes(name))
  if (unknown.length > 0) throw new Error(`历史表 ${table} 存在未知列：${unknown.join(', ')}，拒绝丢弃`)
  const missing = newColumns.filter((name) => !oldColumns.includes(name) && !(name in defaults))
  if (missing.length > 0) throw new Error(`历史表 ${table} 缺少必要列：${missing.join(', ')}`)
  return newColumns.map((name) => {
    if (!oldColumns.includes(name)) return defaults[name]!
    return table === 'subjects' && name === 'category' ? SUBJECT_CATEGORY : quoteIdentifier(name)
  })
}

/** Sets aside the rows that the rebuild changes or drops. Returns the condition of the rows to carry. */
function archiveChangedRows(db: DatabaseSync, table: TableName, oldColumns: string[]): string {
  if (table === 'subjects') {
    const isRecategorised = `category IN ('equity', 'profit_loss')
      AND ledger_id IN (SELECT id FROM ledgers WHERE standard_type = 'npo')`
    archiveRows(db, table, isRecategorised, '民非科目分类升级前原记录', 1)
  }
  const hasCounterpart = oldColumns.includes('counterpart_subject_code')
  if (table !== 'cash_flow_mappings' || (hasCounterpart && oldColumns.includes('entry_direction'))) return '1'
  const isUsable = hasCounterpart ? "ifnull(counterpart_subject_code, '') <> ''" : '0'
  archiveRows(db, table, `NOT (${isUsable})`, '旧现金流映射无对方科目，无法自动匹配而舍弃', 1)
  archiveRows(db, table, isUsable, '旧现金流映射字段升级前原记录', 1)
  return isUsable
}

/** The ids of rows deleted long ago are never given out again, not even when the table is empty now. */
function carryHighestId(db: DatabaseSync, table: string, temporaryName: string): void {
  db.prepare(
    `INSERT INTO sqlite_sequence (name, seq) SELECT $new, seq FROM sqlite_sequence
     WHERE name = $old AND NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = $new)`,
  ).run({ old: table, new: temporaryName })
  db.prepare(
    `UPDATE sqlite_sequence SET seq = (SELECT max(seq) FROM sqlite_sequence WHERE name IN ($old, $new))
     WHERE name = $new`,
  ).run({ old: table, new: temporaryName })
}
