import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ArchiveManifest } from '../../../../shared/contracts/requests/archive.ts'
import { fieldsOf } from '../../../../shared/isRecord.ts'
import { sanitizePathSegment } from '../../../files/fileIntegrity.ts'
import { MANIFEST_NAME, toNameLabel, toShortExtension } from '../packageFiles.ts'

/** The longest name that file systems take. */
const NAME_BYTES = 255

export const ORIGINALS_FOLDER = 'original-vouchers'

export const DATA_FILE_NAMES = {
  vouchers: 'vouchers.json',
  entries: 'voucher-entries.json',
  electronicVouchers: 'electronic-vouchers.json',
  logs: 'operation-logs.json',
}

export const ARCHIVE_FILE_NAMES = [MANIFEST_NAME, ...Object.values(DATA_FILE_NAMES)]

/** The name under which the original of a record lies in the archive. */
export function nameOfOriginal({ id, original_name }: Record<string, unknown>): string {
  const name = sanitizePathSegment(`${id}-${original_name}`)
  // With the record's id before it, a name that was just short enough no longer is.
  if (Buffer.byteLength(name) <= NAME_BYTES) return name
  return sanitizePathSegment(`${toNameLabel(name, '')}${toShortExtension(name)}`)
}

interface ArchiveFacts extends Omit<ArchiveManifest, 'schemaVersion' | 'counts'> {
  originalVoucherFileCount: number
  voucherCount: number
  reportCount: number
}

export function buildArchiveManifest(facts: ArchiveFacts): ArchiveManifest {
  return {
    schemaVersion: '1.0',
    ledgerId: facts.ledgerId,
    ledgerName: facts.ledgerName,
    fiscalYear: facts.fiscalYear,
    exportedAt: facts.exportedAt,
    counts: {
      originalVoucherFiles: facts.originalVoucherFileCount,
      vouchers: facts.voucherCount,
      reports: facts.reportCount,
    },
    metadata: facts.metadata,
  }
}

/** Answers the path of the file. */
export function writeArchiveManifest(outputDir: string, manifest: ArchiveManifest): string {
  const path = join(outputDir, MANIFEST_NAME)
  mkdirSync(outputDir, { recursive: true })
  writeFileSync(path, JSON.stringify(manifest, null, 2))
  return path
}

/** The files that an archive must hold: those that its manifest lists, or else the usual ones. */
export function getGeneratedFiles({ metadata }: Record<string, unknown>): string[] {
  const listed = fieldsOf(metadata).generatedFiles
  const isUsable = Array.isArray(listed) && listed.every((name) => typeof name === 'string' && name.trim())
  return isUsable ? listed : ARCHIVE_FILE_NAMES
}
