import { chmodSync, existsSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { assertSynchronousOperation, auditedTransaction } from '../../../database/auditedTransaction.ts'
import { checkDatabaseIntegrity } from '../../../database/databaseIntegrity.ts'
import { withDatabaseSnapshot } from '../../../database/databaseSnapshot.ts'
import { getSchemaObjects } from '../../../database/migrations/migrationSchema.ts'
import { runDatabaseMigrations } from '../../../database/migrations/migrations.ts'
import { readVersion } from '../../../database/schemaVersion.ts'
import { switchDatabaseFile } from '../../../files/databaseSwitch/databaseFileSwitch.ts'
import { computeFileSha256 } from '../../../files/fileIntegrity.ts'
import { withPrivateDatabase } from '../backup/packageDatabase.ts'
import { assertMigratableSchema } from '../backup/packageSchema.ts'
import { validateBackupArtifact } from '../backup/snapshotValidation.ts'

export interface LegacyRestoreRequest {
  backupPath: string
  manifestPath: string | null
  /** As the snapshot's record or its manifest gives it. */
  expectedChecksum: unknown
  /** The file of the books, which the caller has closed. */
  targetPath: string
  /** Writes what is to arrive with the restored books, in a transaction of theirs. */
  commitCandidate?(candidate: DatabaseSync): void
}

export interface LegacyRestoreResult {
  targetPath: string
  fileSize: number
}

/**
 * Replaces the whole database by a snapshot of an older release, which a copy brings to the current schema.
 * Attachments and wallpapers stay where they are.
 */
export function restoreBackupArtifact(request: LegacyRestoreRequest): LegacyRestoreResult {
  const { backupPath, manifestPath, expectedChecksum, targetPath, commitCandidate } = request
  if (commitCandidate) assertSynchronousOperation(commitCandidate)
  if (!expectedChecksum) throw new Error('恢复必须提供备份清单或历史记录的完整性摘要')
  const { valid, error } = validateBackupArtifact(backupPath, expectedChecksum, manifestPath)
  if (!valid) throw new Error(error || '整库恢复校验失败')

  withDatabaseSnapshot(backupPath, (candidatePath) => {
    if (existsSync(`${candidatePath}-wal`)) throw new Error('恢复载荷包含未声明 WAL')
    if (computeFileSha256(candidatePath) !== expectedChecksum) throw new Error('校验后恢复载荷发生变化')
    // The books must not inherit a snapshot's write protection.
    chmodSync(candidatePath, statSync(targetPath).mode)
    withPrivateDatabase(candidatePath, (candidate) => {
      migrateCandidate(candidate, join(dirname(candidatePath), 'migration-backups'))
      auditedTransaction(candidate, () => {
        // Its sessions have long ended, and its markers belong to another journal.
        candidate.exec('DELETE FROM auth_sessions; DELETE FROM file_operation_commits')
        const returned: unknown = commitCandidate?.(candidate)
        if (returned !== undefined) throw new TypeError('恢复候选库提交必须同步完成')
      })
    })
    switchDatabaseFile(candidatePath, targetPath)
  })
  return { targetPath, fileSize: statSync(targetPath).size }
}

function migrateCandidate(candidate: DatabaseSync, backupDirectory: string): void {
  if (getSchemaObjects(candidate).length === 0) throw new Error('恢复载荷不能是空白数据库')
  assertMigratableSchema(candidate, readVersion(candidate))
  checkDatabaseIntegrity(candidate)
  runDatabaseMigrations(candidate, { backupDirectory })
}
