import { randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { blameFile } from '../runtime/explainError.ts'
import { writeDurable } from './durableFile.ts'
import { ensureDirectory } from './fileIntegrity.ts'
import { renameEntry } from './renameEntry.ts'

/** Writes one of the application's own files, with the folders above it. After a failure the earlier one stands. */
export function replaceFile(filePath: string, contents: string | Uint8Array): void {
  ensureDirectory(dirname(filePath))
  const temporary = `${filePath}.${randomBytes(5).toString('hex')}.tmp`
  try {
    writeDurable(temporary, contents)
    renameEntry(temporary, filePath)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw blameFile(error, filePath, temporary)
  }
}
