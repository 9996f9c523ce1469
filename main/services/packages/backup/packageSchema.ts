import type { DatabaseSync } from 'node:sqlite'
import { getSchemaObjects, validateSchema } from '../../../database/migrations/migrationSchema.ts'
import { CURRENT_SCHEMA_VERSION } from '../../../database/schema.ts'
import { ELECTRONIC_RECORD, missingRowError } from './ledgerTables.ts'

/** The steps up to this one rewrite rows, and no release had a trigger before it was done. */
const LAST_VERSION_WITHOUT_TRIGGERS = 2

/**
 * Refuses a foreign database that no migration would take. Comes before any of its rows is read: a view that bears
 * a table's name can run for ever, and so can a trigger that a migration sets off.
 */
export function assertMigratableSchema(db: DatabaseSync, version: number): void {
  if (version === CURRENT_SCHEMA_VERSION) {
    validateSchema(db)
    return
  }
  const computed = db
    .prepare('PRAGMA main.table_list')
    .all()
    .find(({ type }) => type === 'view' || type === 'virtual')
  const trigger = getSchemaObjects(db).find(({ type }) => type === 'trigger')
  const foreign = computed ?? (version <= LAST_VERSION_WITHOUT_TRIGGERS ? trigger : undefined)
  if (foreign) {
    throw new Error(`不支持的历史 schema 对象：${foreign.type} ${foreign.name}，请在副本上人工评估`)
  }
}

/** The one reference that an import must translate and that no foreign key watches over. */
export function checkSourceLinks(db: DatabaseSync): void {
  const link = db
    .prepare(
      `SELECT CAST(source_record_id AS TEXT) AS recordId FROM voucher_source_links
       WHERE source_record_id NOT IN (SELECT id FROM electronic_voucher_records) ORDER BY id`,
    )
    .get()
  if (link) throw missingRowError(ELECTRONIC_RECORD.label, link.recordId)
}
