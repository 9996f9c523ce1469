import { existsSync, readdirSync } from 'node:fs'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { MEMBER_SUFFIXES } from '../../files/databaseSwitch/databaseSwitchRecovery.ts'
import { isDirectory, isSameFile, pathExists } from '../../files/fileIdentity.ts'
import { withoutLinks } from '../../runtime/withoutLinks.ts'
import { ARCHIVE_FILE_NAMES, ORIGINALS_FOLDER } from './archive/archiveManifest.ts'
import { ATTACHMENTS_FOLDER, SETTINGS_ASSETS_FOLDER } from './backup/backupManifest.ts'
import { MANIFEST_NAME, withoutLinksAbove } from './packageFiles.ts'

export interface PhysicalPackageStatus {
  physicalExists: boolean
  /** The path that stands for the package. */
  packagePath: string
}

interface BackupFiles {
  backupPath: string
  manifestPath: string | null
}

/** `protectedDir` is the folder of the books, where older releases left their backups as loose files. */
export function getBackupPhysicalPackageStatus({
  backupPath,
  manifestPath,
  protectedDir,
}: BackupFiles & { protectedDir: string }): PhysicalPackageStatus {
  const folder = dirname(backupPath)
  const hasOwnFolder = folder !== '.' && resolve(folder) !== resolve(protectedDir)
  return {
    physicalExists:
      (hasOwnFolder && isDirectory(folder)) || existsSync(backupPath) || existsSync(manifestPath ?? ''),
    packagePath: hasOwnFolder ? resolve(folder) : folder,
  }
}

export function getArchivePhysicalPackageStatus(exportPath: string): PhysicalPackageStatus {
  return { physicalExists: isDirectory(exportPath), packagePath: exportPath }
}

/** What goes with a backup's record: its folder, or only its files where they lie among others. */
export function listBackupDeletionTargets(
  { backupPath, manifestPath }: BackupFiles,
  databasePath: string,
): string[] {
  const files = manifestPath ? [backupPath, manifestPath] : [backupPath]
  const ownNames = [
    ...files.map((path) => basename(path)),
    MANIFEST_NAME,
    ATTACHMENTS_FOLDER,
    SETTINGS_ASSETS_FOLDER,
  ]
  const looseEntries = files.filter((path) => !isDirectory(path))
  return listTargets(dirname(backupPath), { ownNames, looseEntries, databasePath })
}

/** What leaves the disk with an archive's record. */
export function listArchiveDeletionTargets(exportPath: string, databasePath: string): string[] {
  const ownNames = [...ARCHIVE_FILE_NAMES, ORIGINALS_FOLDER]
  const looseEntries = ownNames.map((name) => join(exportPath, name))
  return listTargets(exportPath, { ownNames, looseEntries, databasePath })
}

interface PackageEntries {
  /** What a folder may hold and still be the package's alone. */
  ownNames: string[]
  /** Where the folder holds more than that, only these are removed. */
  looseEntries: string[]
  databasePath: string
}

function listTargets(folder: string, { ownNames, looseEntries, databasePath }: PackageEntries): string[] {
  const realFolder = withoutLinks(folder)
  if (isPackageFolder(realFolder, ownNames) && !touchesBooks(realFolder, databasePath)) return [realFolder]
  const entries = new Set(looseEntries.map(withoutLinksAbove))
  return [...entries].filter((path) => pathExists(path) && !touchesBooks(path, databasePath))
}

function isPackageFolder(folder: string, ownNames: string[]): boolean {
  const parent = dirname(folder)
  if (parent === folder || !isDirectory(folder)) return false
  const isPublished =
    basename(parent) === 'result' && /^operation-[0-9a-f-]{36}$/.test(basename(dirname(parent)))
  return isPublished || readdirSync(folder).every((name) => ownNames.includes(name))
}

/** Whether the path is a file of the books, under whatever name, or a folder above them. */
function touchesBooks(path: string, databasePath: string): boolean {
  if (isDirectory(path)) {
    return withoutLinks(databasePath)
      .toLowerCase()
      .startsWith(`${resolve(path)}${sep}`.toLowerCase())
  }
  return Object.values(MEMBER_SUFFIXES).some((suffix) => isSameFile(path, databasePath + suffix))
}
