/*
 * Replaces settings, preferences and wallpapers of the books with those of an attached package, in
 * SQL that reads from `package` and writes to `main`. Old rows go first, then the package's rows
 * come in with their user ids translated. Wallpapers come last, because each needs a file copied
 * into staging and a row that names the file's final place.
 */
import { extname, join, relative, sep } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { resolveContainedPath } from '../../../files/containedPath.ts'
import { USER_WALLPAPER_KEY } from '../../settings/wallpaperPreference.ts'
import { LAST_LOGIN_USER_ID_KEY } from '../../users/lastLogin.ts'
import type { LedgerBackupSettingsAsset } from '../backup/backupManifest.ts'
import { copyMeasured, isSameMeasure } from '../packageFiles.ts'
import type { ImportAssetFolders } from './ledgerImportRequest.ts'
import { mappedId } from './ledgerRows.ts'

/**
 * The keys whose values make sense only where they were stored. The package's default ledger would open another
 * client's books here, and its remembered folders lie on another machine's disks.
 */
const IS_LOCAL_KEY = `(key = 'default_ledger_id' OR key GLOB '*_last_dir')`

const USERS = { table: 'users' }

type WallpaperFolders = ImportAssetFolders & { packageDir: string; userDataPath: string }

/** Puts the package's settings and preferences in the place of this installation's. The users must be mapped. */
export function replaceSettingsAndPreferences(
  db: DatabaseSync,
  wallpapers: LedgerBackupSettingsAsset[],
  folders: WallpaperFolders,
): void {
  replaceSettings(db)
  // This empties the preferences of users whom the package does not know as well. Local keys stay
  // here and are left out of the insert below, so the two sides cannot meet in the same key.
  db.exec(`DELETE FROM main.user_preferences WHERE NOT ${IS_LOCAL_KEY}`)
  db.prepare(
    `INSERT INTO main.user_preferences (user_id, key, value, updated_at)
     SELECT ${mappedId('source.user_id', USERS)}, key, value, updated_at FROM package.user_preferences AS source
     WHERE NOT ${IS_LOCAL_KEY} AND key <> ? ORDER BY source.user_id, key`,
  ).run(USER_WALLPAPER_KEY)
  // The insert above leaves the wallpaper key out, since its value is a path inside the package. A
  // user gets a new one only along with the file.
  for (const wallpaper of wallpapers) importWallpaper(db, wallpaper, folders)
}

function replaceSettings(db: DatabaseSync): void {
  db.exec(`DELETE FROM main.system_settings WHERE NOT ${IS_LOCAL_KEY}`)
  // The value under the last-login key is itself a user id and must be translated like one: if the
  // package's user 3 is user 8 here, '3' becomes '8'. A value that ends up NULL is dropped.
  db.prepare(
    `WITH translated AS (
       SELECT key, iif(key = ?, CAST(${mappedId('source.value', USERS)} AS TEXT), value) AS value
       FROM package.system_settings AS source WHERE NOT ${IS_LOCAL_KEY})
     INSERT INTO main.system_settings (key, value)
     SELECT key, value FROM translated WHERE value IS NOT NULL ORDER BY key`,
  ).run(LAST_LOGIN_USER_ID_KEY)
}

/** The validation has found its owner, and the owner's preference, in the package. */
function importWallpaper(
  db: DatabaseSync,
  wallpaper: LedgerBackupSettingsAsset,
  { packageDir, userDataPath, stagedAssets, finalAssets }: WallpaperFolders,
): void {
  const { userId, updatedAt } = db
    .prepare(
      `SELECT ${mappedId('source.user_id', USERS)} AS userId, updated_at AS updatedAt
       FROM package.user_preferences AS source JOIN package.users AS owner ON owner.id = source.user_id
       WHERE username = ? AND key = ?`,
    )
    .get(wallpaper.ownerUsername, USER_WALLPAPER_KEY) as { userId: number; updatedAt: string }
  // The id is the one in the books, not the package's: a .png of user 8 becomes
  // wallpapers/user-8/current.png.
  const assetPath = `wallpapers/user-${userId}/current${extname(wallpaper.relativePath)}`
  // The row names the final folder, although the file still lies in staging. Forward slashes keep
  // the value the same on every platform.
  const preference = relative(userDataPath, join(finalAssets, assetPath)).replaceAll(sep, '/')
  resolveContainedPath(userDataPath, preference)
  const copy = copyMeasured(
    resolveContainedPath(packageDir, wallpaper.relativePath),
    resolveContainedPath(stagedAssets, assetPath),
  )
  // Compared before the row is written, so that no preference points to a copy that differs from
  // the manifest.
  if (!isSameMeasure(copy, wallpaper)) throw new Error('staging 壁纸完整性校验失败')
  db.prepare('INSERT INTO main.user_preferences (user_id, key, value, updated_at) VALUES (?, ?, ?, ?)').run(
    userId,
    USER_WALLPAPER_KEY,
    preference,
    updatedAt,
  )
}
