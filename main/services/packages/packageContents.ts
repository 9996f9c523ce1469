import { readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { isRegularFile } from '../../files/fileIdentity.ts'
import {
  ARCHIVE_FILE_NAMES,
  DATA_FILE_NAMES,
  nameOfOriginal,
  ORIGINALS_FOLDER,
} from './archive/archiveManifest.ts'
import { ATTACHMENTS_FOLDER, SETTINGS_ASSETS_FOLDER } from './backup/backupManifest.ts'
import { FOLDER_VIEWS, findJsonIn, MANIFEST_NAME, measureFile } from './packageFiles.ts'

/** The files and folders that a package consists of. */
export interface OwnPaths {
  /** Their paths in it, with slashes. */
  paths: ReadonlySet<string>
  /** Nothing tells the package's documents from what others have put there. */
  isListMissing: boolean
}

export interface BackupFiles {
  backupPath: string
  manifestPath: string | null
}

export function listBackupPaths({ backupPath, manifestPath }: BackupFiles): OwnPaths {
  const databaseFile = basename(backupPath)
  const manifestName = manifestPath ? basename(manifestPath) : MANIFEST_NAME
  const manifest = fieldsOf(findJsonIn(join(dirname(backupPath), manifestName)))
  // Another backup's, copied into the same folder, may lie there instead. The records of older releases may lack the
  // manifest, and another program's can bear its name.
  const describedFile = manifest.databaseFile ?? (manifestPath ? databaseFile : undefined)
  const isListMissing = Boolean(manifestPath && manifest.databaseFile !== databaseFile)
  if (describedFile !== databaseFile) return { paths: new Set([databaseFile]), isListMissing }
  const files = [manifest.attachments, manifest.settingsAssets].flatMap(listRows)
  const documents = files.map(({ relativePath }) => String(relativePath))
  const names = [databaseFile, manifestName, ATTACHMENTS_FOLDER, SETTINGS_ASSETS_FOLDER]
  return { paths: new Set([...names, ...documents]), isListMissing }
}

export function listArchivePaths(exportPath: string, checksum: string | null): OwnPaths {
  const manifestPath = join(exportPath, MANIFEST_NAME)
  // All archives of a year bear the same name, so a newer one may have been moved to this place.
  const isOther = checksum && isRegularFile(manifestPath) && measureFile(manifestPath).checksum !== checksum
  if (isOther) return { paths: new Set(), isListMissing: true }
  const list = findJsonIn(join(exportPath, DATA_FILE_NAMES.electronicVouchers))
  const originals = listRows(list).map((record) => `${ORIGINALS_FOLDER}/${nameOfOriginal(record)}`)
  return {
    paths: new Set([...ARCHIVE_FILE_NAMES, ORIGINALS_FOLDER, ...originals]),
    isListMissing: !Array.isArray(list),
  }
}

export interface SortedEntries {
  own: string[]
  /** What somebody else has put there. */
  foreign: string[]
}

/** Sorts what lies in a package's folder. A folder that holds nothing foreign is named as a whole. */
export function sortEntries(packageDir: string, ownPaths: OwnPaths['paths'], folder = ''): SortedEntries {
  const sorted: SortedEntries = { own: [], foreign: [] }
  for (const entry of readdirSync(join(packageDir, folder), { withFileTypes: true })) {
    if (FOLDER_VIEWS.includes(entry.name) && entry.isFile()) continue
    const path = folder ? `${folder}/${entry.name}` : entry.name
    const inner = ownPaths.has(path) && entry.isDirectory() && sortEntries(packageDir, ownPaths, path)
    if (inner && inner.foreign.length > 0) {
      sorted.own = sorted.own.concat(inner.own)
      sorted.foreign = sorted.foreign.concat(inner.foreign)
    } else {
      const isOwn = inner || (ownPaths.has(path) && entry.isFile())
      sorted[isOwn ? 'own' : 'foreign'].push(join(packageDir, path))
    }
  }
  return sorted
}

/** The package in which a path lies, or which it is. Another package there would make it invalid. */
export function findPackageAround(path: string): string | undefined {
  const parent = dirname(path)
  // A package that was copied onto a disk without its folder must not close the whole disk.
  if (parent === path) return undefined
  return isPackageManifest(findJsonIn(join(path, MANIFEST_NAME))) ? path : findPackageAround(parent)
}

function isPackageManifest(manifest: unknown): boolean {
  const { packageType, counts } = fieldsOf(manifest)
  return packageType === 'ledger_backup' || 'originalVoucherFiles' in fieldsOf(counts)
}

function listRows(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.map(fieldsOf) : []
}
