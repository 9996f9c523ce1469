import { readdirSync, rmSync } from 'node:fs'
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { buildWallpaperState, type WallpaperState } from '../../../shared/settings/wallpaper.ts'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { isRegularFile } from '../../files/fileIdentity.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { withoutLinks } from '../../runtime/withoutLinks.ts'
import { findLastLoginUserId } from '../users/lastLogin.ts'
import { deleteUserPreference, listUserPreferences, updateUserPreferences } from './userPreferences.ts'
import { buildWallpaperDataUrl, validateWallpaperBuffer } from './wallpaperFile.ts'

/** The preference that names a user's picture: from the folder of the user data, with "/" on every system. */
export const USER_WALLPAPER_KEY = 'custom_wallpaper_relative_path'

const WALLPAPERS = 'wallpapers'

/** A preference whose picture is gone is forgotten. */
export function getUserWallpaperState(
  db: DatabaseSync,
  userDataPath: string,
  userId: number,
): WallpaperState {
  const stored = listUserPreferences(db, userId)[USER_WALLPAPER_KEY]
  if (!stored?.trim()) return readState(null)
  const path = getStoredWallpaperPath(db, userDataPath, stored)
  // Another process may have stored a new picture meanwhile.
  if (!path) deleteUserPreference(db, userId, USER_WALLPAPER_KEY, { whileItIs: stored })
  return readState(path)
}

/** The picture of whoever signed in last. */
export function getLoginWallpaperState(db: DatabaseSync, userDataPath: string): WallpaperState {
  const userId = findLastLoginUserId(db)
  return userId === undefined ? readState(null) : getUserWallpaperState(db, userDataPath, userId)
}

/** The old picture goes last: until the new one is whole and recorded, a failure costs nothing. */
export function replaceUserWallpaperFromBuffer(
  db: DatabaseSync,
  userDataPath: string,
  userId: number,
  bytes: Uint8Array,
  extension: string,
): WallpaperState {
  const name = `current.${validateWallpaperBuffer(bytes, extension)}`
  const folder = getWallpaperStorageDir(userDataPath, userId)
  const path = join(folder, name)
  replaceFile(path, bytes)
  try {
    // Writes only when the name is a new one, so the file that goes on a failure is never the picture in use.
    updateUserPreferences(db, userId, {
      [USER_WALLPAPER_KEY]: relative(userDataPath, path).replaceAll(sep, '/'),
    })
  } catch (error) {
    rmSync(path, { force: true })
    throw error
  }
  clearDirectoryFiles(folder, { except: name })
  return readState(path)
}

export function restoreDefaultWallpaper(
  db: DatabaseSync,
  userDataPath: string,
  userId: number,
): WallpaperState {
  // Together: while the books are busy the picture stays, and while the picture can't go its preference does.
  auditedTransaction(db, () => {
    deleteUserPreference(db, userId, USER_WALLPAPER_KEY)
    rmSync(getWallpaperStorageDir(userDataPath, userId), { recursive: true, force: true })
  })
  return readState(null)
}

/**
 * The file that a stored preference names, if it is there and lies where wallpapers do: in their own folder, or
 * among the wallpapers that an imported backup has left beside the books.
 */
export function getStoredWallpaperPath(
  db: DatabaseSync,
  userDataPath: string,
  relativePath: string,
): string | null {
  const path = resolve(userDataPath, relativePath.trim())
  const booksPath = db.location()
  const isOwn = listStepsBelow(join(userDataPath, WALLPAPERS), path).length > 0
  const imported = booksPath ? listStepsBelow(join(dirname(booksPath), 'import-assets'), path) : []
  const isImported = imported.length > 2 && imported[1] === WALLPAPERS
  return (isOwn || isImported) && isRegularFile(path) ? path : null
}

function getWallpaperStorageDir(userDataPath: string, userId: number): string {
  return join(userDataPath, WALLPAPERS, `user-${userId}`)
}

function readState(path: string | null): WallpaperState {
  return buildWallpaperState(path ? { path, url: buildWallpaperDataUrl(path) } : null)
}

/** The names on the way from the folder down to the path; none when it lies elsewhere. */
function listStepsBelow(folder: string, path: string): string[] {
  const way = relative(withoutLinks(folder), withoutLinks(path))
  const steps = way.split(sep)
  return !way || isAbsolute(way) || steps[0] === '..' ? [] : steps
}

function clearDirectoryFiles(folder: string, { except }: { except: string }): void {
  for (const name of readdirSync(folder).filter((entry) => entry !== except)) {
    try {
      rmSync(join(folder, name), { recursive: true, force: true })
    } catch {
      // Somebody has it open. The new picture stands all the same, and the next one clears up.
    }
  }
}
