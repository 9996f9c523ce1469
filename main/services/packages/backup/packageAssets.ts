/*
 * Copies the files that a ledger's database refers to into the package, and answers the entries
 * for its manifest. Attachments also have their rows rewritten, so the database given must be the
 * package's own and never the books. Names are chosen so that no two files in a folder differ by
 * letter case alone.
 */
import { mkdirSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { requireStoredFilename, resolveContainedPath } from '../../../files/containedPath.ts'
import { isRegularFile } from '../../../files/fileIdentity.ts'
import { locateArchivedFile } from '../../electronicVouchers/archivedFile.ts'
import { copyMeasured, toNameLabel, toShortExtension } from '../packageFiles.ts'
import { markAlteredAttachments, type PackedFile } from './alteredAttachments.ts'
import {
  ATTACHMENTS_FOLDER,
  type LedgerBackupAttachment,
  type LedgerBackupSettingsAsset,
  listWallpaperOwners,
  SETTINGS_ASSETS_FOLDER,
} from './backupManifest.ts'

interface FileRow {
  id: number
  original_name: string
  stored_name: string
  stored_path: string
  sha256: string
}

/** Packs the originals of the electronic vouchers, and lets the rows of the package's database point to the copies. */
export function copyLedgerAttachments(
  db: DatabaseSync,
  { packageDir, sourcePath }: { packageDir: string; sourcePath: string },
): LedgerBackupAttachment[] {
  // Made even when there are no attachments. It is not recursive, so the package folder must exist
  // and this one must not.
  mkdirSync(join(packageDir, ATTACHMENTS_FOLDER))
  const rows = db
    .prepare(
      'SELECT id, original_name, stored_name, stored_path, sha256 FROM electronic_voucher_files ORDER BY id',
    )
    .all() as unknown as FileRow[]
  // Planned for all rows before the first copy, since a name made up for one row must not be that
  // of a later one.
  const names = planPackedNames(rows)
  const update = db.prepare(
    'UPDATE electronic_voucher_files SET stored_name = ?, stored_path = ?, file_size = ? WHERE id = ?',
  )
  const packed: PackedFile[] = []
  const attachments = rows.map((row, index) => {
    // The row still holds its path in the store of the books; the update below replaces it with
    // the one inside the package.
    const storedPath = locateArchivedFile(sourcePath, row.stored_path)
    if (!isRegularFile(storedPath)) throw new Error(`电子凭证附件缺失：${row.stored_path}`)
    const storedName = names[index]!
    const relativePath = `${ATTACHMENTS_FOLDER}/${storedName}`
    const measure = copyMeasured(storedPath, resolveContainedPath(packageDir, relativePath))
    // The digest is left alone here. `packed` carries the old and the new one to the step after
    // the loop.
    update.run(storedName, relativePath, measure.fileSize, row.id)
    packed.push({
      id: row.id,
      storedPath,
      receivedSha256: row.sha256,
      packedSha256: measure.checksum,
    })
    return { relativePath, originalName: row.original_name, storedName, ...measure }
  })
  // Needs the complete list: digests may have been swapped between files, and its error names all
  // files with equal content.
  markAlteredAttachments(db, packed)
  return attachments
}

/** Packs the wallpaper of every user, whether they work on this ledger or not. */
export function copyLedgerSettingsAssets(
  db: DatabaseSync,
  { packageDir, userDataPath }: { packageDir: string; userDataPath: string },
): LedgerBackupSettingsAsset[] {
  const taken = new Set<string>()
  return listWallpaperOwners(db).map(({ username, wallpaperPath }) => {
    const source = resolveContainedPath(userDataPath, wallpaperPath)
    if (!isRegularFile(source)) throw new Error(`备份缺少用户壁纸文件：${username}`)
    const label = toNameLabel(username, 'user')
    // The first attempt has no suffix and the next has `_2`. For the labels `Li` and `li`, both
    // with `.png`, the names are `Li-wallpaper.png` and `li_2-wallpaper.png`.
    const name = takeFreeName(
      taken,
      (attempt) => `${label}${attempt ? `_${attempt + 1}` : ''}-wallpaper${extname(source).toLowerCase()}`,
    )
    const relativePath = `${SETTINGS_ASSETS_FOLDER}/${name}`
    const measure = copyMeasured(source, resolveContainedPath(packageDir, relativePath))
    return { ownerUsername: username, kind: 'wallpaper', relativePath, ...measure }
  })
}

/** All originals share one folder, on systems that ignore letter case too. The first of a name keeps it. */
function planPackedNames(rows: FileRow[]): string[] {
  for (const row of rows) requireStoredFilename(row.stored_name)
  const reserved = new Set(rows.map((row) => row.stored_name.toLowerCase()))
  // `reserved` keeps all names, `unused` loses each at its first use. With `a.pdf`, `A.pdf` and
  // `b.pdf` as ids 1 to 3, the first and third keep theirs, and the second gets one that begins
  // with `file-2-0`.
  const unused = new Set(reserved)
  return rows.map(({ id, stored_name: name }) =>
    unused.delete(name.toLowerCase())
      ? name
      : takeFreeName(reserved, (attempt) => `file-${id}-${attempt}${toShortExtension(name)}`),
  )
}

function takeFreeName(taken: Set<string>, nameOf: (attempt: number) => string): string {
  let attempt = 0
  // Ends only if `nameOf` gives a different name for each attempt. Names are compared in lower
  // case, but returned as they were formed.
  while (taken.has(nameOf(attempt).toLowerCase())) attempt += 1
  taken.add(nameOf(attempt).toLowerCase())
  return nameOf(attempt)
}
