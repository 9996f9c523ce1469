/*
 * Checks a recorded snapshot in steps, from the file itself to its manifest, and answers the first
 * disagreement as a result instead of throwing it. The checksum that was measured goes into the
 * answer either way, so that a caller can see it beside the recorded one.
 */
import { basename } from 'node:path'
import { isRecord } from '../../../../shared/isRecord.ts'
import { isReadable, pathExists } from '../../../files/fileIdentity.ts'
import { findJsonIn } from '../packageFiles.ts'
import type { BackupValidationResult } from './backupManifest.ts'
import { findPayloadMeasure } from './backupValidation.ts'

/** Tells whether a snapshot of the whole database, as older releases made them, is the file that was recorded. */
export function validateBackupArtifact(
  filePath: string,
  expectedChecksum: unknown,
  manifestPath: string | null,
): BackupValidationResult {
  // A log beside the file may hold changes that the file lacks, so its checksum alone would prove
  // little. It is then not even measured, and actualChecksum stays null.
  const hasJournal = ['-wal', '-shm', '-journal'].some((suffix) => pathExists(filePath + suffix))
  const payload = hasJournal ? undefined : findPayloadMeasure(filePath)
  const actualChecksum = payload?.checksum ?? null
  const refuse = (error: string, manifest: unknown = null) => ({
    valid: false,
    actualChecksum,
    error,
    manifest,
  })

  if (hasJournal) return refuse('备份载荷必须是独立数据库文件，不允许旁置日志')
  if (!payload) return refuse('备份文件不存在')
  if (payload.checksum !== expectedChecksum) return refuse('备份文件校验失败')
  // Without a manifest the recorded checksum alone decides.
  if (!manifestPath) return { valid: true, actualChecksum, manifest: null }

  if (!isReadable(manifestPath)) return refuse('备份清单文件不存在')
  const manifest = findJsonIn(manifestPath)
  if (manifest === undefined) return refuse('备份清单文件损坏')
  const agrees =
    isRecord(manifest) &&
    manifest.schemaVersion === '1.0' &&
    manifest.packageType === 'system_backup' &&
    manifest.databaseFile === basename(filePath) &&
    manifest.checksum === payload.checksum &&
    manifest.fileSize === payload.fileSize
  // Only here does a refusal carry the manifest, since only here could one be parsed.
  return agrees ? { valid: true, actualChecksum, manifest } : refuse('备份清单与备份文件不一致', manifest)
}
