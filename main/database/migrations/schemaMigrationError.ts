import { explainError } from '../../runtime/explainError.ts'
import { CURRENT_SCHEMA_VERSION } from '../schema.ts'

/** A migration that failed: the books stand at the last completed step, and the copy from before is kept. */
export class SchemaMigrationError extends Error {
  override readonly name = 'SchemaMigrationError'
  readonly fromVersion: number
  readonly migrationVersion: number
  readonly backupPath: string | null

  constructor(fromVersion: number, migrationVersion: number, backupPath: string | null, cause: unknown) {
    const reason = explainError(cause, String(cause))
    super(
      `数据库迁移失败（源版本 ${fromVersion}，步骤 ${migrationVersion}，目标版本 ${CURRENT_SCHEMA_VERSION}，恢复副本 ${backupPath ?? '无'}）：${reason}`,
      { cause },
    )
    this.fromVersion = fromVersion
    this.migrationVersion = migrationVersion
    this.backupPath = backupPath
  }
}
