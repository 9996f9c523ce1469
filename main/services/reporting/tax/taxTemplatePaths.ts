/*
 * Works out the paths around a tax export: the blank form to read, the file to write and the
 * folder to suggest. An output path is first translated for the host, then checked for its ending
 * and for a file already there. The folder last used is kept as a user preference, with a default
 * until there is one. File names are made from the ledger's name and the period, and numbered
 * where one is taken.
 */
import { existsSync } from 'node:fs'
import { dirname, extname, join, parse } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { replaceForbiddenSigns } from '../../../files/fileIntegrity.ts'
import {
  findDrivePath,
  getPathHost,
  isLinuxPath,
  type PathHost,
  toDistributionPath,
} from '../../../files/linuxSubsystemPath.ts'
import { invalid, refusal } from '../../../runtime/commandError.ts'
import { findInstallFolder } from '../../../runtime/installation.ts'
import { getDefaultExportFolder } from '../../settings/pathPreference.ts'
import { listUserPreferences, writeUserPreference } from '../../settings/userPreferences.ts'
import type { NpoTaxTemplatePeriod } from './declarationPeriod.ts'

/**
 * Also part of the template's file name and of the export's result, so a new version needs a
 * resource file of the same name.
 */
export const NPO_TAX_TEMPLATE_VERSION = 'npo-tax-template-v1'
export const TAX_TEMPLATE_PATH = `resources/tax-templates/npo/${NPO_TAX_TEMPLATE_VERSION}.xlsx`
/**
 * Folders are stored under this key. With another key the remembered ones would no longer be
 * found, and the default would come back.
 */
export const TAX_TEMPLATE_OUTPUT_DIR_PREFERENCE_KEY = 'tax_template_export_last_dir'

/** The blank form: below the working folder, else the one that came with the application. */
export function resolveTemplatePath(): string {
  const path = [process.cwd(), findInstallFolder()]
    .map((folder) => join(folder, TAX_TEMPLATE_PATH))
    .find((candidate) => existsSync(candidate))
  if (!path) throw new Error('未找到民非税务模板资源')
  return path
}

/** Turns a path of the Linux subsystem into the one by which Windows finds the file; every other stays. */
export function normalizeTaxTemplateOutputPath(path: string, host: PathHost = getPathHost()): string {
  if (!host.isWindows) return path
  const distribution = host.wslDistribution?.trim()
  // A path on a mounted drive comes first and needs no distribution: /mnt/d/x.xlsx becomes
  // D:\x.xlsx. Other Linux paths can be translated only if the distribution is known, and a
  // network path such as //server/share stays.
  return (
    findDrivePath(path) ?? (distribution && isLinuxPath(path) ? toDistributionPath(path, distribution) : path)
  )
}

/** `takenMessage` tells the user how to overwrite, which differs with the way that they came. */
export function assertUsableOutputPath(outputPath: string, overwrite: boolean, takenMessage: string): void {
  // The ending is compared in lower case, so X.XLSX passes too.
  if (extname(outputPath).toLowerCase() !== '.xlsx') throw invalid('税务模板输出路径必须是 .xlsx 文件')
  if (!overwrite && existsSync(outputPath)) throw refusal('CONFLICT', takenMessage, { outputPath })
}

export function getDefaultTaxTemplateOutputDir(documentsPath: string): string {
  return getDefaultExportFolder(documentsPath, '税务模板')
}

export function getPreferredTaxTemplateOutputDir(
  db: DatabaseSync,
  userId: number,
  documentsPath: string,
): string {
  const remembered = listUserPreferences(db, userId)[TAX_TEMPLATE_OUTPUT_DIR_PREFERENCE_KEY]
  // An empty remembered text gives the default as well, not only a missing one.
  return remembered || getDefaultTaxTemplateOutputDir(documentsPath)
}

export function rememberTaxTemplateOutputDirectory(db: DatabaseSync, userId: number, folder: string): void {
  writeUserPreference(db, userId, TAX_TEMPLATE_OUTPUT_DIR_PREFERENCE_KEY, folder)
}

export function rememberTaxTemplateOutputFile(db: DatabaseSync, userId: number, filePath: string): void {
  rememberTaxTemplateOutputDirectory(db, userId, dirname(filePath))
}

export function buildNpoTaxTemplateFileName(ledgerName: string, period: NpoTaxTemplatePeriod): string {
  // Only the ledger's name is free text. The rest of the file name comes from fixed words and
  // checked numbers.
  const name = replaceForbiddenSigns(ledgerName.trim())
  return `${name}_税务模板_${describePeriod(period)}_${period.startDate}_${period.endDate}.xlsx`
}

/** The first of "x.xlsx", "x (2).xlsx", "x (3).xlsx" … that is still free in the folder. Creates nothing. */
export function buildUniqueTaxTemplateOutputPath(folder: string, fileName: string): string {
  // Split so that the number goes before the ending and the file keeps its type.
  const { name, ext } = parse(fileName)
  let path = join(folder, fileName)
  for (let number = 2; existsSync(path); number++) path = join(folder, `${name} (${number})${ext}`)
  return path
}

/**
 * Relies on the resolver having set the month of a monthly period and the quarter of a quarterly
 * one; otherwise the name would read "undefined".
 */
function describePeriod({ declarationType, year, month, quarter }: NpoTaxTemplatePeriod): string {
  if (declarationType === 'monthly') return `${year}年${month}月`
  return declarationType === 'quarterly' ? `${year}年第${quarter}季度` : `${year}年年报`
}
