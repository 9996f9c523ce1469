import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { FileFilter } from '../../../../platform/dialogs.ts'
import type {
  ReportExportFormat,
  ReportSnapshotSummary,
} from '../../../../shared/contracts/requests/report.ts'
import { sanitizePathSegment } from '../../../files/fileIntegrity.ts'
import { cutText, FILE_FILTERS } from '../../exports/exportNames.ts'
import {
  getDefaultExportFolder,
  getPathPreferenceWithFallback,
  rememberFolderOf,
  rememberPathPreference,
} from '../../settings/pathPreference.ts'
import { REPORT_EXPORT_FALLBACK_NAME } from './reportHeading.ts'

export const REPORT_EXPORT_LAST_DIR_KEY = 'report_export_last_dir'
export const REPORT_EXPORT_BATCH_LAST_DIR_KEY = 'report_export_batch_last_dir'

const LONGEST_STEM = 120

type Named = Pick<ReportSnapshotSummary, 'report_name'>

/** Whatever else is asked for becomes a PDF, so no text of a request ever ends up in a path. */
export function toReportExportFormat(format: unknown): ReportExportFormat {
  return format === 'xlsx' ? 'xlsx' : 'pdf'
}

export function getDefaultReportExportRootDir(documentsPath: string): string {
  return getDefaultExportFolder(documentsPath, '报表导出')
}

/** Where a single export goes when no file is named. */
export function getPreferredReportExportDir(db: DatabaseSync, documentsPath: string): string {
  const remembered = getPathPreferenceWithFallback(db, [REPORT_EXPORT_LAST_DIR_KEY])
  return remembered ?? getDefaultReportExportRootDir(documentsPath)
}

/** Where both dialogs start. */
export function getPreferredReportExportBatchDir(db: DatabaseSync, documentsPath: string): string {
  const remembered = getPathPreferenceWithFallback(db, [REPORT_EXPORT_BATCH_LAST_DIR_KEY])
  return remembered ?? getPreferredReportExportDir(db, documentsPath)
}

export function rememberReportExportDir(db: DatabaseSync, filePath: string): void {
  rememberFolderOf(db, REPORT_EXPORT_LAST_DIR_KEY, filePath)
}

export function rememberReportExportBatchDir(db: DatabaseSync, directoryPath: string): void {
  rememberPathPreference(db, REPORT_EXPORT_BATCH_LAST_DIR_KEY, resolve(directoryPath))
}

export function buildReportExportDefaultPath(
  folder: string,
  detail: Named,
  format: ReportExportFormat,
): string {
  return join(folder, buildDefaultReportExportFileName(detail, format))
}

export function buildDefaultReportExportFileName(detail: Named, format: ReportExportFormat): string {
  return `${buildStem(detail)}.${format}`
}

/** Two clients' statements may bear one name: the later ones of a batch get " (2)", " (3)". */
export function planBatchFileNames(details: readonly Named[], format: ReportExportFormat): string[] {
  const taken = new Set<string>()
  return details.map((detail) => {
    const stem = buildStem(detail)
    let name = stem
    // Windows and macOS don't tell letter case apart.
    for (let number = 2; taken.has(name.toLowerCase()); number++) name = `${stem} (${number})`
    taken.add(name.toLowerCase())
    return `${name}.${format}`
  })
}

/** The names of the files in the folder that this batch would be written over. */
export function listReplacedFileNames(
  folder: string,
  details: readonly Named[],
  format: ReportExportFormat,
): string[] {
  return planBatchFileNames(details, format).filter((name) => existsSync(join(folder, name)))
}

export function getReportExportFilters(format: ReportExportFormat): FileFilter[] {
  return FILE_FILTERS[format]
}

function buildStem({ report_name }: Named): string {
  return cutText(sanitizePathSegment(report_name, REPORT_EXPORT_FALLBACK_NAME), LONGEST_STEM)
}
