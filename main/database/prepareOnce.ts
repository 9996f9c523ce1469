import type { DatabaseSync, StatementSync } from 'node:sqlite'

const statements = new WeakMap<DatabaseSync, Map<string, WeakRef<StatementSync>>>()

/**
 * For statements that run at every save: compiling one takes longer than running it, so it is kept as long as
 * memory allows. The SQL must be a fixed text, and the result read whole: `get`, `all` or `run`, not `iterate`.
 */
export function prepareOnce(db: DatabaseSync, sql: string): StatementSync {
  const known = statements.get(db)?.get(sql)?.deref()
  if (known) return known
  const statement = db.prepare(sql)
  if (!statements.has(db)) statements.set(db, new Map())
  statements.get(db)!.set(sql, new WeakRef(statement))
  return statement
}
