import { createHash } from 'node:crypto'
import { closeSync, existsSync, mkdirSync, openSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { formatLocalDateTime } from '../runtime/localTime.ts'

const CHUNK_BYTES = 1024 * 1024

/**
 * The SHA-256 of a whole file, as lowercase hexadecimal text. Reads piece by piece, so that the size of the
 * file does not matter. Never use it on a database that this process has open: on Linux and macOS closing
 * the handle drops the process's locks on that file.
 */
export function computeFileSha256(filePath: string): string {
  const hash = createHash('sha256')
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES)
  const file = openSync(filePath, 'r')
  try {
    for (;;) {
      const length = readSync(file, chunk)
      if (length === 0) return hash.digest('hex')
      hash.update(chunk.subarray(0, length))
    }
  } finally {
    closeSync(file)
  }
}

export function ensureDirectory(directoryPath: string, mode?: number): void {
  // Windows refuses to make the root of a drive, even one that is there: the usual place on a memory stick.
  if (statSync(directoryPath, { throwIfNoEntry: false })?.isDirectory()) return
  mkdirSync(directoryPath, { recursive: true, mode })
}

/** Turns free text, such as a ledger's name, into a name that every file system accepts. */
export function sanitizePathSegment(text: string, fallback = '未命名'): string {
  const segment = replaceForbiddenSigns(text)
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
  return segment || fallback
}

/** Puts "_" for every sign that Windows allows in no name. */
export function replaceForbiddenSigns(text: string): string {
  return text.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_')
}

/** The first of name, name_2, name_3 … that is still free in the parent. Creates nothing. */
export function buildUniqueDirectoryPath(parentPath: string, preferredName: string): string {
  const name = sanitizePathSegment(preferredName)
  let candidate = join(parentPath, name)
  for (let number = 2; existsSync(candidate); number += 1) candidate = join(parentPath, `${name}_${number}`)
  return candidate
}

/** Local time as YYYYMMDD-HHmmss, for the names of exported files. */
export function buildTimestampToken(now = new Date()): string {
  return formatLocalDateTime(now).replace(/[-:]/g, '').replace(' ', '-')
}
