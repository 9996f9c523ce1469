import type { DatabaseSync } from 'node:sqlite'
import { getColumnNames } from '../../../database/migrations/migrationSchema.ts'
import { LEDGER_TABLES, type LedgerTable, missingRowError, type Reference } from '../backup/ledgerTables.ts'

// SQLite does the copying. For each table whose rows others name, a temporary table leads from old ids to new ones.

const NAMED_TABLES = new Set(
  LEDGER_TABLES.flatMap(({ references = {} }) => Object.values(references).map(({ table }) => table)),
)

/** A user of the package is the local user of the same name. */
export function mapUsersByName(db: DatabaseSync): void {
  createMap(db, 'users')
  db.exec(
    `INSERT INTO ${mapOf('users')}
     SELECT source.id, local.id FROM package.users AS source JOIN main.users AS local USING (username)`,
  )
}

/** Copies all rows of the package's ledger into the given one. The users must be mapped. */
export function copyLedgerRows(db: DatabaseSync, ledgerId: number): void {
  db.function('refuse_unmapped', { useBigIntArguments: true, directOnly: true }, (label, id) => {
    throw missingRowError(label, id)
  })
  for (const table of LEDGER_TABLES) {
    if (NAMED_TABLES.has(table.name)) planNewIds(db, table.name)
    copyTable(db, table, ledgerId)
  }
}

/** After `copyLedgerRows`. A user who gets a grant is signed out. */
export function copyGrants(db: DatabaseSync, ledgerId: number): void {
  db.prepare(
    `INSERT INTO main.user_ledger_permissions (user_id, ledger_id, created_at)
     SELECT ${mappedId('source.user_id', { table: 'users', label: '用户' })}, ?, created_at
     FROM package.user_ledger_permissions AS source WHERE TRUE ORDER BY source.user_id
     ON CONFLICT DO NOTHING`,
  ).run(ledgerId)
}

/** The SQL for the new id of the row that a column names. Null stays null; see `Reference` for a missing row. */
export function mappedId(column: string, { table, label }: Reference): string {
  const found = `(SELECT new_id FROM ${mapOf(table)} WHERE old_id = ${column})`
  return `iif(${column} IS NULL, NULL, ${label ? requireMappedId(found, { column, label }) : found})`
}

/** A join would drop such a row in silence, and a plain look-up would store null. */
function requireMappedId(found: string, { column, label }: { column: string; label: string }): string {
  return `coalesce(${found}, refuse_unmapped('${label}', ${column}))`
}

/**
 * The next ids that the table would hand out itself, in the package's order. Never one that a deleted row had,
 * and no gaps: one huge id in a package must not use up the table's.
 */
function planNewIds(db: DatabaseSync, table: string): void {
  createMap(db, table)
  db.prepare(
    `INSERT INTO ${mapOf(table)}
     SELECT id, row_number() OVER (ORDER BY id) + max(
       coalesce((SELECT seq FROM main.sqlite_sequence WHERE name = ?), 0),
       coalesce((SELECT max(id) FROM main.${table}), 0))
     FROM package.${table}`,
  ).run(table)
}

function copyTable(
  db: DatabaseSync,
  { name, references = {}, notImported = [] }: LedgerTable,
  ledgerId: number,
): void {
  const columns = getColumnNames(db, name).filter((column) => !notImported.includes(column))
  const values = columns.map((column) => {
    if (column === 'id') return NAMED_TABLES.has(name) ? mappedId('source.id', { table: name }) : 'NULL'
    if (column === 'ledger_id') return '?'
    const reference = references[column]
    return reference ? mappedId(`source.${column}`, reference) : `source.${column}`
  })
  db.prepare(
    `INSERT INTO main.${name} (${columns.join(', ')})
     SELECT ${values.join(', ')} FROM package.${name} AS source ORDER BY source.id`,
  ).run(...(columns.includes('ledger_id') ? [ledgerId] : []))
}

/** With row ids, an old id too large for JavaScript would come back as that of the last inserted row. */
function createMap(db: DatabaseSync, table: string): void {
  db.exec(`CREATE TABLE ${mapOf(table)} (old_id INTEGER PRIMARY KEY, new_id INTEGER NOT NULL) WITHOUT ROWID`)
}

function mapOf(table: string): string {
  return `temp.new_ids_of_${table}`
}
