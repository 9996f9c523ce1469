import { existsSync } from 'node:fs'
import { dirname, resolve, sep } from 'node:path'
import { MEMBER_SUFFIXES } from '../../files/databaseSwitch/databaseSwitchRecovery.ts'
import { isDirectory, isReadable, isSameFile } from '../../files/fileIdentity.ts'
import { withoutLinks } from '../../runtime/withoutLinks.ts'
import { type BackupFiles, type OwnPaths, sortEntries } from './packageContents.ts'

export interface PhysicalPackageStatus {
  physicalExists: boolean
  /** The path that stands for the package. */
  packagePath: string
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
      (hasOwnFolder && hasFolder(folder)) || existsSync(backupPath) || existsSync(manifestPath ?? ''),
    packagePath: hasOwnFolder ? resolve(folder) : folder,
  }
}

export function getArchivePhysicalPackageStatus(exportPath: string): PhysicalPackageStatus {
  return { physicalExists: hasFolder(exportPath), packagePath: exportPath }
}

/** Fails for a folder that the user may not read: its package must not be told as gone. */
function hasFolder(path: string): boolean {
  return isReadable(path) && isDirectory(path)
}

/** What leaves the disk with a record, and what lay among it and stays. */
export interface DeletionTargets {
  targets: string[]
  kept: string[]
  /** What stays may hold documents of the package itself. */
  isListMissing: boolean
}

/**
 * Whatever the package's folder holds, only the package itself goes: statements may have been exported there, or
 * newer packages. The files of older releases lie among the user's documents, or even beside the books.
 */
export function planPackageDeletion(
  packageDir: string,
  { paths, isListMissing }: OwnPaths,
  databasePath: string,
): DeletionTargets {
  const folder = withoutLinks(resolve(packageDir))
  if (!isDirectory(folder)) return { targets: [], kept: [], isListMissing }
  const { own, foreign } = sortEntries(folder, paths)
  const targets = own.filter((path) => !touchesBooks(path, databasePath))
  const isPackageAlone = foreign.length === 0 && targets.length === own.length && dirname(folder) !== folder
  return { targets: isPackageAlone ? [folder] : targets, kept: foreign, isListMissing }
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
