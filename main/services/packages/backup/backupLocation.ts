/*
 * Finds the database and the manifest of a backup from the folder that a user picked. A folder
 * with a manifest is taken as the package itself; otherwise its direct subfolders are searched,
 * and exactly one package must turn up. Contents are not checked here.
 */
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { NO_BACKUP_IN_FOLDER_MESSAGE } from '../../../../shared/contracts/packages.ts'
import { isDirectory, isReadable, isRegularFile } from '../../../files/fileIdentity.ts'
import { withoutLinks } from '../../../runtime/withoutLinks.ts'
import { FOLDER_VIEWS, MANIFEST_NAME } from '../packageFiles.ts'
import type { BackupArtifactPaths } from './backupManifest.ts'

/** The package in a folder that a user has picked: the folder itself, or the only package directly in it. */
export function resolveBackupArtifactPaths(pickedPath: string): BackupArtifactPaths {
  const folder = withoutLinks(resolve(pickedPath))
  if (!isReadable(folder) || !isDirectory(folder)) throw new Error('所选恢复路径不是有效的备份包目录')
  if (hasManifest(folder)) {
    const found = findPackageFiles(folder)
    if (!found) throw new Error('所选备份包目录必须且只能包含一个数据库备份文件')
    return found
  }
  // Two results are enough to tell none, one and several apart. A subfolder that has a manifest
  // but not exactly one database is passed over silently, whereas the same folder picked directly
  // raises an error.
  const [found, another] = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => join(folder, entry.name))
    .filter(hasManifest)
    .flatMap((subfolder) => findPackageFiles(subfolder) ?? [])
  if (another) throw new Error('所选目录中包含多个备份包，请进入具体备份目录后再导入')
  if (!found) throw new Error(NO_BACKUP_IN_FOLDER_MESSAGE)
  return found
}

function hasManifest(folder: string): boolean {
  return isRegularFile(join(folder, MANIFEST_NAME))
}

function findPackageFiles(folder: string): BackupArtifactPaths | undefined {
  // Both no database and more than one give undefined, since nothing here could tell which one the
  // manifest means.
  const [backupPath, another] = readdirSync(folder)
    .filter((name) => name.toLowerCase().endsWith('.db') && !FOLDER_VIEWS.includes(name))
    .map((name) => join(folder, name))
    .filter(isRegularFile)
  return backupPath && !another ? { backupPath, manifestPath: join(folder, MANIFEST_NAME) } : undefined
}
