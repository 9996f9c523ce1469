/*
 * Tests the life of a user's wallpaper against a real folder and a database file: storing,
 * replacing, restoring, showing it at sign-in and refusing bad input. Each test gets its own user
 * data folder, books and user, which the small helpers below read from shared variables. The file
 * on disk and the stored preference are checked side by side, since either could outlive the
 * other.
 */
import { existsSync, mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test, vi } from 'vitest'
import { WALLPAPER_MAX_FILE_SIZE_BYTES } from '../../../shared/settings/wallpaper.ts'
import { insertTestUser } from '../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import * as durableFile from '../../files/durableFile.ts'
import { LAST_LOGIN_USER_ID_KEY } from '../users/lastLogin.ts'
import { writeSystemSetting } from './systemSettings.ts'
import { listUserPreferences, updateUserPreferences } from './userPreferences.ts'
import { validateWallpaperBuffer, validateWallpaperSourceFile } from './wallpaperFile.ts'
import {
  getLoginWallpaperState,
  getUserWallpaperState,
  replaceUserWallpaperFromBuffer,
  restoreDefaultWallpaper,
  USER_WALLPAPER_KEY,
} from './wallpaperPreference.ts'

let userData: string
let db: DatabaseSync
let userId: number

beforeEach(() => {
  userData = createTemporaryFolder()
  mkdirSync(join(userData, 'data'))
  // The books must be a file in "data", because imported wallpapers are looked for beside
  // db.location(). VACUUM INTO makes no folders, so "data" has to exist first.
  openTestDatabase().prepare('VACUUM INTO ?').run(join(userData, 'data/books.db'))
  db = new DatabaseSync(join(userData, 'data/books.db'))
  userId = insertTestUser(db, {})
  // Vitest runs the returned function after each test, which also takes back a spy that a failed
  // test left behind.
  return () => {
    vi.restoreAllMocks()
    db.close()
  }
})

const replace = (text: string, extension: string) =>
  replaceUserWallpaperFromBuffer(db, userData, userId, Buffer.from(text), extension)
const readState = () => getUserWallpaperState(db, userData, userId)
const readPreference = () => listUserPreferences(db, userId)[USER_WALLPAPER_KEY]
const listFolder = () => readdirSync(join(userData, `wallpapers/user-${userId}`))

function createFile(relativePath: string): string {
  const path = join(userData, relativePath)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, 'picture')
  return path
}

test('a user has one picture at a time, and none after restoring', () => {
  replace('old', 'png')
  expect(replace('new', ' JPEG ')).toMatchObject({
    mode: 'custom',
    wallpaperUrl: 'data:image/jpeg;base64,bmV3',
  })
  // The new extension gives the file a new name, so the old picture is not overwritten but has to
  // be cleared away.
  expect(listFolder()).toEqual(['current.jpeg'])
  expect(readPreference()).toBe(`wallpapers/user-${userId}/current.jpeg`)

  expect(restoreDefaultWallpaper(db, userData, userId).mode).toBe('default')
  // The user's own folder goes as a whole, while the shared folder above it stays, empty.
  expect([readPreference(), readdirSync(join(userData, 'wallpapers'))]).toEqual([undefined, []])
})

test('a full disk or books that take nothing leave the old picture, and nothing beside it', () => {
  const old = replace('old', 'png')
  // Writes part of the bytes and then fails, as a full disk does. It works once, so later writes
  // are real again.
  vi.spyOn(durableFile, 'writeDurable').mockImplementationOnce((path) => {
    writeFileSync(path, 'ne')
    throw Object.assign(new Error('ENOSPC'), { syscall: 'write', path })
  })
  // The error has to name the picture's final path, and the half-written bytes must not end up
  // there.
  expect(() => replace('new', 'png')).toThrow(expect.objectContaining({ path: old.wallpaperPath }))
  // From here on the connection still reads but refuses each write.
  db.exec('PRAGMA query_only = ON')
  // The format has to differ from the stored one: with "png" the preference would stay the same,
  // nothing would be written to the books, and the call would succeed.
  expect(() => replace('new', 'jpg')).toThrow('readonly')
  // The transaction fails at the delete at the latest, before the folder is removed.
  expect(() => restoreDefaultWallpaper(db, userData, userId)).toThrow('readonly')
  expect([readState(), listFolder()]).toEqual([old, ['current.png']])
})

// Accepted are files below "wallpapers", and below "data/import-assets" those whose second step is
// "wallpapers". The refused ones have another second step, lack the step before it, lie beside
// "data" instead of in it, only share the beginning of the name, or leave the folder through "..".
test.each([
  ['wallpapers/user-9/current.png', true],
  ['data/import-assets/generation/wallpapers/user-1/current.png', true],
  ['data/import-assets/generation/electronic-vouchers/invoice.png', false],
  ['data/import-assets/wallpapers/current.png', false],
  ['import-assets/generation/wallpapers/user-1/current.png', false],
  ['wallpapers-old/current.png', false],
  ['wallpapers/../cli/session.json', false],
])('a preference that names %s is kept: %s', (stored, isKept) => {
  const path = createFile(stored)
  updateUserPreferences(db, userId, { [USER_WALLPAPER_KEY]: stored })
  // Reading the state also deletes a refused preference, so it must come before readPreference in
  // this array.
  expect([readState().wallpaperPath, readPreference()]).toEqual(isKept ? [path, stored] : [null, undefined])
  replace('new', 'png')
  restoreDefaultWallpaper(db, userData, userId)
  // Replacing and restoring clear only the user's own folder, so a file that a preference names
  // elsewhere survives both.
  expect(existsSync(path)).toBe(true)
})

// The first names no file and the second a folder, so both are forgotten. The blank one counts as
// no preference and returns before the delete.
test.each([
  ['wallpapers/user-1/gone.png', undefined],
  ['wallpapers/user-1', undefined],
  [' ', ' '],
])('%j is no picture, and leaves %j', (stored, left) => {
  // Makes "wallpapers/user-1" exist, so that the second case fails for being a folder and not for
  // being absent.
  createFile('wallpapers/user-1/current.png')
  updateUserPreferences(db, userId, { [USER_WALLPAPER_KEY]: stored })
  expect([readState().mode, readPreference()]).toEqual(['default', left])
})

test('the sign-in screen shows the picture of who signed in last', () => {
  replace('mine', 'png')
  // Only the id of the user with a picture gives "custom"; an empty text, a fraction and an id
  // without a picture give the default.
  const modes = [String(userId), '', '1.5', '99'].map((stored) => {
    writeSystemSetting(db, LAST_LOGIN_USER_ID_KEY, stored)
    return getLoginWallpaperState(db, userData).mode
  })
  expect(modes).toEqual(['custom', 'default', 'default', 'default'])
})

test('a file is refused for its size first, bytes for their format', () => {
  const check = (name: string, size: number) => {
    // truncateSync also lengthens a file, which gives it any size without building its content in
    // memory.
    truncateSync(createFile(name), size)
    // The check is returned and not run, so that toThrow can call it and catch the error.
    return () => validateWallpaperSourceFile(join(userData, name))
  }
  // The limit itself is still allowed; one byte more is not.
  expect(check('a.JPG', WALLPAPER_MAX_FILE_SIZE_BYTES)()).toBe('jpg')
  expect(check('a.gif', WALLPAPER_MAX_FILE_SIZE_BYTES + 1)).toThrow('图片文件不能超过 50MB')
  // For extname a name such as ".png" has no extension at all.
  expect(check('.png', 1)).toThrow('仅支持 jpg、jpeg、png、webp 格式的图片')
  const tooMany = new Uint8Array(WALLPAPER_MAX_FILE_SIZE_BYTES + 1)
  // Too large and of the wrong format at once: the message shows which check came first.
  expect(() => validateWallpaperBuffer(tooMany, 'gif')).toThrow('仅支持')
  expect(() => validateWallpaperBuffer(tooMany, 'png')).toThrow('50MB')
})
