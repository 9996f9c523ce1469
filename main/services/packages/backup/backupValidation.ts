/*
 * Decides whether a backup package can be relied on for its ledger, by comparing the manifest with
 * the database, the packed files and the folder in both directions. The manifest is unchecked
 * input at first: its own fields come first, then the paths it names, then the database, then each
 * packed file, and last a walk for files that it does not name. Defects become a verdict with an
 * error text, while failures to read are thrown, because they say nothing about the package.
 */
import { readdirSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { parsePositiveInteger } from '../../../../shared/isPositiveInteger.ts'
import { fieldsOf } from '../../../../shared/isRecord.ts'
import { requireStoredFilename, resolveContainedPath } from '../../../files/containedPath.ts'
import { isDirectory, isReadable, isRegularFile } from '../../../files/fileIdentity.ts'
import { explainError } from '../../../runtime/explainError.ts'
import { withoutLinks, withoutLinksAbove } from '../../../runtime/withoutLinks.ts'
import { type FileMeasure, FOLDER_VIEWS, findJsonIn, measureFile } from '../packageFiles.ts'
import {
  ATTACHMENTS_FOLDER,
  type BackupArtifactPaths,
  type BackupValidationResult,
  type LedgerBackupManifest,
  type PackedFile,
} from './backupManifest.ts'
import { checkPayloadDatabase, type DeclaredPackage, PrivateCopyError } from './payloadValidation.ts'

/** Tells whether a ledger's package is whole and holds nothing else. Changes nothing; the first defect is answered. */
export function validateLedgerBackupArtifact(filePath: string, manifestPath: string): BackupValidationResult {
  const payload = findPayloadMeasure(filePath)
  if (!payload) return { valid: false, actualChecksum: null, error: '账套备份载荷文件不存在', manifest: null }
  const actualChecksum = payload.checksum
  // From here on the checksum is known and goes into each refusal; the manifest does so only once
  // it has been parsed.
  const refuse = (error: string, manifest: unknown = null) => ({
    valid: false,
    actualChecksum,
    error,
    manifest,
  })

  if (!isReadable(manifestPath)) return refuse('账套备份清单不存在')
  const manifest = findJsonIn(manifestPath)
  if (manifest === undefined) return refuse('账套备份清单损坏')
  // An id found here also shows that the manifest is an object, on which the cast in
  // `isManifestOf` relies.
  const ledgerId = parsePositiveInteger(fieldsOf(manifest).ledgerId)
  if (!ledgerId) return refuse('账套备份清单中的账套 ID 必须为有效正整数', manifest)
  if (!isManifestOf(manifest, filePath, payload)) return refuse('账套备份清单与载荷文件不一致', manifest)
  try {
    checkContents(
      { backupPath: filePath, manifestPath },
      { packageDir: packageDirOf(manifestPath), manifest, ledgerId },
    )
  } catch (error) {
    // The package must not be taken for a bad one, and thrown away.
    if (error instanceof PrivateCopyError) throw error.cause
    // Tested before the refusal below, which would otherwise turn a disk error into a defect of
    // the package.
    if (isSystemError(error)) throw error
    return refuse(explainError(error, '备份包校验失败'), manifest)
  }
  return { valid: true, actualChecksum, manifest }
}

/** Whether a missing right or the disk kept something from being read. */
function isSystemError(error: unknown): boolean {
  // Node sets `syscall` on errors of the operating system; the errors that this code creates from
  // a message have none.
  return (error as NodeJS.ErrnoException).syscall !== undefined
}

/** The manifest of a package that must be valid. */
export function requireValidLedgerBackup({
  backupPath,
  manifestPath,
}: BackupArtifactPaths): LedgerBackupManifest {
  // Only the refusals arrive here as `valid: false`; read errors pass through with their own type.
  const { valid, error, manifest } = validateLedgerBackupArtifact(backupPath, manifestPath)
  if (!valid) throw new Error(error || '账套备份包校验失败')
  return manifest as LedgerBackupManifest
}

export function packageDirOf(manifestPath: string): string {
  return withoutLinks(dirname(resolve(manifestPath)))
}

/** Undefined when no such file is there. One that cannot be read is no verdict on the package, and fails. */
export function findPayloadMeasure(filePath: string): FileMeasure | undefined {
  return isReadable(filePath) ? measureFile(filePath) : undefined
}

/** What the two lists hold is still unchecked afterwards. */
function isManifestOf(value: unknown, filePath: string, payload: FileMeasure): value is LedgerBackupManifest {
  const manifest = value as Record<string, unknown>
  // Version 2.0 without the list counts as having an empty one. In version 2.1 the missing list
  // stays undefined and fails the array test below.
  const settingsAssets = manifest.settingsAssets ?? (manifest.schemaVersion === '2.0' ? [] : undefined)
  return (
    (manifest.schemaVersion === '2.0' || manifest.schemaVersion === '2.1') &&
    manifest.packageType === 'ledger_backup' &&
    manifest.databaseFile === basename(filePath) &&
    manifest.checksum === payload.checksum &&
    manifest.fileSize === payload.fileSize &&
    Array.isArray(manifest.attachments) &&
    Array.isArray(settingsAssets)
  )
}

function checkContents({ backupPath, manifestPath }: BackupArtifactPaths, declared: DeclaredPackage): void {
  const { packageDir, manifest } = declared
  requireStoredFilename(manifest.databaseFile)
  // The name in the manifest and the path given by the caller must lead to the same file, or the
  // database checked would not be the one that the package holds.
  if (resolveContainedPath(packageDir, manifest.databaseFile) !== withoutLinksAbove(resolve(backupPath))) {
    throw new Error('备份数据库必须位于备份包内')
  }
  // Must precede the loops below: it vets the path of each entry, whose shape nothing has checked
  // until now.
  const declaredPaths = listDeclaredPaths(declared, basename(manifestPath))
  for (const { storedName, relativePath } of manifest.attachments) {
    requireStoredFilename(storedName)
    // Ties the two fields together, so that `a.pdf` can only lie at `electronic-vouchers/a.pdf`.
    if (relativePath !== `${ATTACHMENTS_FOLDER}/${storedName}`)
      throw new Error('附件存储名称与相对路径不一致')
  }
  checkPayloadDatabase(backupPath, declared)
  for (const file of manifest.attachments) checkPackedFile(packageDir, file, '账套备份附件')
  for (const file of manifest.settingsAssets ?? []) checkPackedFile(packageDir, file, '备份设置资产')
  // The checks above show that what is declared is there; this one shows the converse.
  checkNothingUndeclared(packageDir, declaredPaths)
}

/** In lower case: the package may have come over a system that ignores the difference. */
function listDeclaredPaths({ packageDir, manifest }: DeclaredPackage, manifestName: string): Set<string> {
  resolveContainedPath(packageDir, manifestName)
  // The database and the manifest are listed too, so no attachment can claim their paths and the
  // final walk knows them.
  const paths = new Set([manifest.databaseFile.toLowerCase(), manifestName.toLowerCase()])
  for (const file of [...manifest.attachments, ...(manifest.settingsAssets ?? [])]) {
    // Read through `fieldsOf` because the entry may be anything; the next line already uses the
    // path as text.
    resolveContainedPath(packageDir, fieldsOf(file).relativePath)
    // `electronic-vouchers/A.pdf` and `electronic-vouchers/a.pdf` are one path here, so the second
    // is refused.
    if (paths.has(file.relativePath.toLowerCase())) throw new Error('备份清单包含重复文件')
    paths.add(file.relativePath.toLowerCase())
  }
  return paths
}

function checkPackedFile(
  packageDir: string,
  { relativePath, checksum, fileSize }: PackedFile,
  label: string,
): void {
  const path = resolveContainedPath(packageDir, relativePath)
  if (!isRegularFile(path)) throw new Error(`${label}缺失：${relativePath}`)
  const actual = measureFile(path)
  if (actual.checksum !== checksum) throw new Error(`${label}校验失败：${relativePath}`)
  if (actual.fileSize !== fileSize) throw new Error(`${label}大小不一致：${relativePath}`)
}

function checkNothingUndeclared(packageDir: string, declaredPaths: Set<string>, folder = ''): void {
  for (const name of readdirSync(join(packageDir, folder))) {
    // Joined with a slash on all systems, as in the manifest. For `electronic-vouchers` the walk
    // goes down and looks up `electronic-vouchers/a.pdf`; folders themselves are not looked up.
    const relativePath = folder ? `${folder}/${name}` : name
    const path = resolveContainedPath(packageDir, relativePath)
    if (isDirectory(path)) checkNothingUndeclared(packageDir, declaredPaths, relativePath)
    else {
      const isKnown = declaredPaths.has(relativePath.toLowerCase()) || FOLDER_VIEWS.includes(name)
      // A declared name is not enough: what lies there must also be a regular file.
      if (!isKnown || !isRegularFile(path)) throw new Error(`备份包包含未声明文件：${relativePath}`)
    }
  }
}
