import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createProcessFolder, isPrivateFolder, listAbandonedFolders } from '../../processFolders.ts'

const PREFIX = 'zelkacc-browser-'

/** A fresh folder for one browser process. */
export function createProfileFolder(preferences: Record<string, unknown>): string {
  const folder = createProcessFolder(PREFIX)
  try {
    mkdirSync(join(folder, 'Default'))
    writeFileSync(join(folder, 'Default', 'Preferences'), JSON.stringify(preferences))
    // The browser takes a profile without this file for a new installation and greets its user.
    writeFileSync(join(folder, 'First Run'), '')
  } catch (error) {
    removeProfileFolder(folder)
    throw error
  }
  return folder
}

/** By these a further start of the browser finds the running one. Without them it would open one of its own. */
const LINKS = process.platform === 'win32' ? [] : ['SingletonLock', 'SingletonCookie', 'SingletonSocket']

/**
 * The system may clear out what looks old among the temporary files, and so may its user. Another user can then make a
 * folder of the same name.
 */
export function isProfileWhole(folder: string): boolean {
  if (!isPrivateFolder(folder)) return false
  try {
    for (const link of LINKS) readlinkSync(join(folder, link))
    return existsSync(join(folder, LINKS.at(-1) ?? ''))
  } catch {
    return false
  }
}

/** What the browser prints goes through its temporary files, whose folder may have been cleared away. */
export function restoreProfileFolder(folder: string): void {
  try {
    mkdirSync(folder, { mode: 0o700 })
  } catch {
    // It is there, as nearly always.
  }
}

/** The name of a socket has 103 bytes at most, and the browser opens one in a folder of its temporary files. */
const LONGEST_FOLDER = 103 - '/org.chromium.Chromium.123456/SingletonSocket'.length

/** A killed browser leaves its temporary files behind, printed pages among them. In its profile they go with it. */
export function keepTemporaryFilesIn(profileFolder: string): NodeJS.ProcessEnv {
  if (process.platform === 'win32') return { TEMP: profileFolder, TMP: profileFolder }
  return Buffer.byteLength(profileFolder) <= LONGEST_FOLDER ? { TMPDIR: profileFolder } : {}
}

/** What a further start of the browser leaves for its statistics once it has ended: 4 MB for each window. */
export async function removeStatistics(profileFolder: string): Promise<void> {
  if (!isPrivateFolder(profileFolder)) return
  const statistics = join(profileFolder, 'DeferredBrowserMetrics')
  await rm(statistics, { recursive: true, force: true, maxRetries: 5 }).catch(() => {
    // They go with the next window's.
  })
}

/** The browser's helpers may still write for a moment after it has ended. */
export function removeProfileFolder(folder: string): void {
  if (!isPrivateFolder(folder)) return
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 30 })
  } catch {
    // The next start sweeps it away.
  }
}

/** Removes what processes left behind that were killed. */
export async function sweepProfileFolders(): Promise<void> {
  for (const folder of listAbandonedFolders(PREFIX)) {
    await rm(folder, { recursive: true, force: true }).catch(() => {
      // The next start tries again.
    })
  }
}
