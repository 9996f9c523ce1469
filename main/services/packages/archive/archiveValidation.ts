/*
 * Compares an exported archive folder with the record kept of it, and answers the first defect as
 * a result with an error text. Each step relies on the one before: the folder and the manifest
 * must exist, the manifest's checksum must fit the record, its JSON must parse, and only then are
 * its fields held against the record and the folder.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { PackageVerdict } from '../../../../shared/contracts/packages.ts'
import { isRecord } from '../../../../shared/isRecord.ts'
import { isDirectory, isReadable, isRegularFile } from '../../../files/fileIdentity.ts'
import { FOLDER_VIEWS, findJsonIn, measureFile } from '../packageFiles.ts'
import { getGeneratedFiles, ORIGINALS_FOLDER } from './archiveManifest.ts'

/** An archive as its record describes it. */
export interface RecordedArchive {
  exportPath: string
  manifestPath: string
  expectedChecksum: string | null
  ledgerId: number
  fiscalYear: string
}

export interface ArchiveValidationResult extends PackageVerdict {
  /** As it was read, whatever it holds; null when it was not. */
  manifest: unknown
  missingFiles?: string[]
}

type Defect = { error: string; missingFiles?: string[] }

/** Tells whether the manifest is the recorded one and all that it lists is there. The data files are not read. */
export function validateArchiveExportPackage(archive: RecordedArchive): ArchiveValidationResult {
  const { exportPath, manifestPath, expectedChecksum } = archive
  // The base of each answer given before the manifest could be used; its null manifest tells that
  // nothing was parsed.
  const unread = { valid: false, actualChecksum: null, manifest: null }
  if (!isReadable(exportPath) || !isDirectory(exportPath))
    return { ...unread, error: '电子档案导出目录不存在' }
  if (!isRegularFile(manifestPath)) return { ...unread, error: '电子档案清单文件不存在' }

  const actualChecksum = measureFile(manifestPath).checksum
  // A record without a checksum skips this comparison, while the measured one is still answered.
  if (expectedChecksum && actualChecksum !== expectedChecksum) {
    return { ...unread, actualChecksum, error: '电子档案清单校验失败' }
  }
  const manifest = findJsonIn(manifestPath)
  if (manifest === undefined) return { ...unread, actualChecksum, error: '电子档案清单文件损坏' }
  const defect = findDefect(archive, manifest)
  // Spreading an undefined defect adds nothing, so a valid result has no `error` key.
  return { valid: !defect, actualChecksum, manifest, ...defect }
}

function findDefect(
  { exportPath, ledgerId, fiscalYear }: RecordedArchive,
  manifest: unknown,
): Defect | undefined {
  if (!isRecord(manifest) || manifest.schemaVersion !== '1.0') return { error: '电子档案清单版本不受支持' }
  if (manifest.ledgerId !== ledgerId) return { error: '电子档案清单与账套记录不一致' }
  if (fiscalYear && manifest.fiscalYear !== fiscalYear) return { error: '电子档案清单与归档年度不一致' }
  const missingFiles = getGeneratedFiles(manifest).filter((name) => !existsSync(join(exportPath, name)))
  if (missingFiles.length > 0) return { error: '电子档案导出包缺少必要文件', missingFiles }

  // Without usable counts this is 0 or NaN, and the negated test below lets both pass without
  // looking at the folder.
  const count = isRecord(manifest.counts) ? Number(manifest.counts.originalVoucherFiles) : 0
  if (!(count > 0)) return undefined
  const folder = join(exportPath, ORIGINALS_FOLDER)
  if (!isDirectory(folder)) return { error: '电子档案原始凭证目录不存在' }
  // With a count of 2, two originals beside an entry from FOLDER_VIEWS still fit; a third file of
  // any other name does not.
  const files = readdirSync(folder, { withFileTypes: true }).filter(
    (entry) => entry.isFile() && !FOLDER_VIEWS.includes(entry.name),
  )
  return files.length === count ? undefined : { error: '电子档案原始凭证数量与清单不一致' }
}
