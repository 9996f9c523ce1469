import { DatabaseSync } from 'node:sqlite'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../schema.ts'

export interface SchemaObject {
  type: 'table' | 'index' | 'trigger' | 'view'
  name: string
  sql: string
}

/** Everything that was ever created in the database, without what SQLite keeps for itself. */
export function getSchemaObjects(db: DatabaseSync): SchemaObject[] {
  return db
    .prepare(
      `SELECT type, name, sql FROM sqlite_schema
       WHERE sql IS NOT NULL AND NOT (type = 'table' AND (name = 'sqlite_sequence' OR name GLOB 'sqlite_stat[1-4]'))
       ORDER BY type, name`,
    )
    .all() as unknown as SchemaObject[]
}

/** The columns of a table in their order; none when there is no such table. */
export function getColumnNames(db: DatabaseSync, table: string): string[] {
  return db
    .prepare(`PRAGMA table_xinfo(${quoteIdentifier(table)})`)
    .all()
    .map((column) => column.name as string)
}

/** Evens out what may differ between two stored texts of the same object: quotes, blanks and line breaks. */
export function normalizeSql(sql: string): string {
  return sql
    .replace(/IF NOT EXISTS\s+/gi, '')
    .replace(/(?<!")"([a-z_][a-z0-9_]*)"(?!")/gi, '$1')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Fails unless the database has exactly the schema that this program builds for the version. */
export function validateSchema(
  db: DatabaseSync,
  includeIndexes = true,
  version: number = CURRENT_SCHEMA_VERSION,
): void {
  const isCompared = (object: SchemaObject) => includeIndexes || object.type !== 'index'
  const expected = buildReferenceObjects(version).filter(isCompared)
  const stored = getSchemaObjects(db).filter(isCompared)
  if (stored.length !== expected.length) throw new Error('数据库 schema 对象数量与当前版本不一致')
  expected.forEach(({ type, name, sql }, index) => {
    const object = stored[index]!
    if (object.type !== type || object.name !== name || normalizeSql(object.sql) !== normalizeSql(sql)) {
      throw new Error(`数据库 schema 校验失败：${type} ${name}`)
    }
  })
}

/**
 * Copies the rows that meet the condition into `migration_conflicts`, whole and as JSON, before a migration
 * changes or drops them. A row that was already copied for the same reason keeps its first state.
 */
export function archiveRows(
  db: DatabaseSync,
  table: string,
  condition: string,
  reason: string,
  migrationVersion: number,
): void {
  // SQLite itself writes the JSON: large integers would lose digits on their way through JavaScript.
  const members = getColumnNames(db, table).map((name) => {
    const column = quoteIdentifier(name)
    const value = `CASE typeof(${column}) WHEN 'blob'
      THEN json_object('__sqlite_blob_hex', hex(${column})) ELSE ${column} END`
    return `${quoteText(name)}, ${value}`
  })
  db.prepare(
    `INSERT INTO migration_conflicts (migration_version, table_name, source_key, reason, row_json)
     SELECT ?, ?, CAST(id AS TEXT), ?, json_object(${members.join(', ')})
     FROM ${quoteIdentifier(table)} WHERE (${condition}) ON CONFLICT DO NOTHING`,
  ).run(migrationVersion, table, reason)
}

export function quoteIdentifier(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}

function quoteText(text: string): string {
  return `'${text.replaceAll("'", "''")}'`
}

function buildReferenceObjects(version: number): SchemaObject[] {
  const reference = new DatabaseSync(':memory:')
  try {
    createCurrentSchema(reference, version)
    return getSchemaObjects(reference)
  } finally {
    reference.close()
  }
}
