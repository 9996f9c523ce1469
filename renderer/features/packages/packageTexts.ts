/*
 * Turns backup and archive records into the texts that the screen shows: card titles, mode labels,
 * sizes, and the labelled rows of a detail view. Names are cut from the stored paths by one shared
 * splitter, and both detail views take their validation rows from one helper. The functions are
 * pure, and a path that yields no name gets a fixed text instead.
 */
import type { PackageRow } from '../../../shared/contracts/packages.ts'
import type { ArchiveExportRow } from '../../../shared/contracts/requests/archive.ts'
import type { BackupPackageRow } from '../../../shared/contracts/requests/backup.ts'

const UNNAMED = '未命名包件'
const KIB = 1024

export interface PackageDetail {
  title: string
  rows: [label: string, value: string][]
}

/** The folder that holds the backup's database file. */
export function getBackupPackageName({ backup_path }: Pick<BackupPackageRow, 'backup_path'>): string {
  // The path D:\备份\甲_备份\甲.db gives D:, 备份, 甲_备份 and 甲.db, so the last but one is the name. A bare
  // file name has no folder and stands for itself; a blank path leaves no segment at all.
  const segments = listSegments(backup_path)
  return segments.at(-2) ?? segments.at(-1) ?? UNNAMED
}

export function getArchivePackageName({ export_path }: Pick<ArchiveExportRow, 'export_path'>): string {
  return listSegments(export_path).at(-1) ?? UNNAMED
}

export function getBackupCardTitle(backup: BackupPackageRow): string {
  const { package_type, backup_period: period, fiscal_year } = backup
  // The parts are cut by position, so the period must read like 2024-03, which gives 2024年03月. A
  // period wins over the package type and the fiscal year.
  if (period) return `${period.slice(0, 4)}年${period.slice(5, 7)}月`
  return package_type === 'ledger_backup' && !fiscal_year ? getBackupPackageName(backup) : '历史备份'
}

export function formatArchiveCardTitle(fiscalYear: string): string {
  return /^\d{4}$/.test(fiscalYear) ? `${fiscalYear}年` : '未设置年度'
}

export function getBackupPackageModeLabel({
  package_type,
  package_schema_version,
}: BackupPackageRow): string {
  if (package_type !== 'ledger_backup') return '历史整库备份（legacy）'
  return package_schema_version === '2.1' ? '账套当前状态备份' : '账套级备份包'
}

export function formatFileSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`
  // Each unit starts at its exact power of 1024: 1536 bytes are 1.5 KB, while 1048576 bytes are no
  // longer below KIB * KIB and become 1.00 MB.
  return bytes < KIB * KIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / KIB / KIB).toFixed(2)} MB`
}

export function describeBackup(backup: BackupPackageRow): PackageDetail {
  const title = getBackupPackageName(backup)
  return {
    title,
    rows: [
      ['包件名称', title],
      ['包件类型', getBackupPackageModeLabel(backup)],
      ['包格式版本', backup.package_schema_version],
      ['创建时间', backup.created_at],
      ['备份范围', backup.package_schema_version === '2.1' ? '账套当前状态（含全局设置）' : '账套数据'],
      ...describeValidation(backup),
      ['文件大小', formatFileSize(backup.file_size)],
      ['校验值', backup.checksum],
      ['备份文件', backup.backup_path],
      ['Manifest', backup.manifest_path || '无'],
    ],
  }
}

export function describeArchive(archive: ArchiveExportRow): PackageDetail {
  const title = getArchivePackageName(archive)
  return {
    title,
    rows: [
      ['包件名称', title],
      ['创建时间', archive.created_at],
      ['归档年度', archive.fiscal_year],
      ...describeValidation(archive),
      ['项目数量', String(archive.item_count)],
      ['校验值', archive.checksum || '无'],
      ['导出目录', archive.export_path],
      ['Manifest', archive.manifest_path],
    ],
  }
}

function describeValidation({ status, validated_at }: PackageRow): PackageDetail['rows'] {
  return [
    ['状态', status],
    ['校验时间', validated_at || '未校验'],
  ]
}

/** A record may have been made on another system. */
function listSegments(path: string): string[] {
  // Both separators split, whatever system this runs on. The filter drops the empty pieces that a
  // leading, doubled or trailing slash leaves; without it a folder path ending in a slash would
  // have an empty name.
  return path.trim().split(/[\\/]/).filter(Boolean)
}
