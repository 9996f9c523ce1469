import type { DatabaseSync } from 'node:sqlite'
import { validateSchema } from '../../../database/migrations/migrationSchema.ts'
import { CURRENT_SCHEMA_VERSION } from '../../../database/schema.ts'

/**
 * Refuses a foreign database that no migration would take. Comes before any of its rows is read: a view that bears
 * a table's name can run for ever.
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
  if (computed) {
    throw new Error(`不支持的历史 schema 对象：${computed.type} ${computed.name}，请在副本上人工评估`)
  }
}
