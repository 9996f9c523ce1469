import { unlinkSync } from 'node:fs'

/** Not by `rmSync`: on Windows Node.js 24.0 to 24.13.0 removes nothing with it where a folder's name is Chinese. */
export function removeFile(path) {
  try {
    unlinkSync(path)
  } catch (error) {
    if (error.code !== 'ENOENT') throw error
  }
}
