import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createProcessFolder, listAbandonedFolders } from '../../processFolders.ts'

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

/** The name of a socket has 103 bytes at most, and the browser opens one in a folder of its temporary files. */
const LONGEST_FOLDER = 103 - '/org.chromium.Chromium.123456/SingletonSocket'.length

/** A killed browser leaves its temporary files behind, printed pages among them. In its profile they go with it. */
export function keepTemporaryFilesIn(profileFolder: string): NodeJS.ProcessEnv {
  if (process.platform === 'win32') return { TEMP: profileFolder, TMP: profileFolder }
  return Buffer.byteLength(profileFolder) <= LONGEST_FOLDER ? { TMPDIR: profileFolder } : {}
}

/** The browser's helpers may still write for a moment after it has ended. */
export function removeProfileFolder(folder: string): void {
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
