import { closeSync, copyFileSync, fsyncSync, openSync, writeFileSync } from 'node:fs'
import { blameFile } from '../runtime/explainError.ts'

/** Creates the file, which must not exist yet, and returns once its contents are on the disk. */
export function writeDurable(filePath: string, contents: string | Uint8Array, mode = 0o666): void {
  const file = openSync(filePath, 'wx', mode)
  try {
    // Goes on after a partial write, which a nearly full disk allows.
    writeFileSync(file, contents)
    fsyncSync(file)
  } catch (error) {
    throw blameFile(error, filePath)
  } finally {
    closeSync(file)
  }
}

/** Copies the file, over an existing one if need be, and returns once the copy is on the disk. */
export function copyDurable(fromPath: string, toPath: string): void {
  copyFileSync(fromPath, toPath)
  flushToDisk(toPath)
}

export function flushToDisk(filePath: string): void {
  const file = openSync(filePath, 'r+')
  try {
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}
