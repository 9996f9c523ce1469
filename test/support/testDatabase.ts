import { DatabaseSync } from 'node:sqlite'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../../main/database/schema.ts'

/** Empty books in memory: the current schema, foreign keys enforced, no rows. */
export function openTestDatabase(): DatabaseSync {
  const db = new DatabaseSync(':memory:', { enableForeignKeyConstraints: true })
  createCurrentSchema(db)
  db.exec(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION}`)
  return db
}
