import { isAbsolute } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { checkDatabaseIntegrity } from '../../database/databaseIntegrity.ts'
import { recoveryPath } from '../../files/databaseSwitch/databaseSwitchRecovery.ts'
import { pathExists } from '../../files/fileIdentity.ts'
import { treeDigest } from '../../files/fileTree.ts'
import type { FileOperationHandler } from './fileOperationReconciliation.ts'
import { type FileOperationRecord, hasRecoveryPlan } from './fileOperationRecord.ts'

/** The plan of a replacement of the books; the asset fields come with the attachments of an import. */
export interface DatabaseRecoveryPlan {
  targetPath: string
  assetPath?: string
  assetDigest?: string
}

/**
 * Judges a replacement of the whole database file. The file itself is put back before the books are opened,
 * so that nothing is left to undo here.
 */
export const fileOperationDatabaseRecovery: FileOperationHandler = {
  verify({ recoveryPlan }) {
    const { targetPath, assetPath, assetDigest } = recoveryPlan
    if (assetPath !== undefined) {
      if (typeof assetPath !== 'string' || !isAbsolute(assetPath)) return false
      if (treeDigest(assetPath) !== assetDigest) return false
    }
    const db = new DatabaseSync(requireSettledTarget(targetPath), { readOnly: true, timeout: 5000 })
    try {
      checkDatabaseIntegrity(db)
      return true
    } finally {
      db.close()
    }
  },

  compensate(record) {
    if (!hasRecoveryPlan(record)) return
    const { targetPath, assetPath } = record.recoveryPlan
    requireSettledTarget(targetPath)
    if (typeof assetPath === 'string' && pathExists(assetPath)) {
      throw new Error('未提交导入仍存在附件，需人工确认')
    }
  },
}

/**
 * Whether the operation replaces other books than those at the path: these are a copy, or have moved since. What lies at
 * the old place says nothing about them.
 */
export function isOfOtherBooks({ recoveryPlan }: FileOperationRecord, databasePath: string): boolean {
  const { targetPath } = recoveryPlan
  return typeof targetPath === 'string' && targetPath !== databasePath
}

function requireSettledTarget(targetPath: unknown): string {
  if (typeof targetPath !== 'string' || !isAbsolute(targetPath)) throw new Error('数据库恢复计划无效')
  if (pathExists(recoveryPath(targetPath))) throw new Error('数据库切换恢复点尚未收敛')
  return targetPath
}
