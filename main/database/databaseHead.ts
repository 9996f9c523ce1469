import { createHash } from 'node:crypto'
import { closeSync, copyFileSync, fstatSync, openSync, readSync, truncateSync, writeFileSync } from 'node:fs'
import type { DatabaseCopiers } from './databaseSnapshot.ts'

/** The largest page that SQLite knows: the first page always lies in it whole. */
const HEAD_BYTES = 64 * 1024
const HEADER_BYTES = 100
const HEADER_TEXT = 'SQLite format 3\0'
const USER_VERSION_OFFSET = 60
const LOG_HEADER_BYTES = 32

/**
 * The version in a database file's header, read without SQLite; undefined when the file has no such header.
 * What still lies in a write-ahead log isn't seen.
 */
export function readHeaderVersion(databasePath: string): number | undefined {
  const { head, size } = readHead(databasePath)
  if (size === 0) return 0
  if (size < HEADER_BYTES || head.toString('latin1', 0, HEADER_TEXT.length) !== HEADER_TEXT) return undefined
  return head.readInt32BE(USER_VERSION_OFFSET)
}

/** Copies just what tells the version, however large the books are and while others write to them. */
export const HEAD_ONLY: DatabaseCopiers = {
  main: {
    digest(path) {
      const { head, size } = readHead(path)
      return digestOf(head, size)
    },
    copy(fromPath, toPath) {
      const { head, size } = readHead(fromPath)
      writeFileSync(toPath, head)
      // SQLite refuses a file that is shorter than its header says. The hole takes no room on the disk.
      truncateSync(toPath, size)
    },
  },
  log: {
    // A log only grows until it begins anew with another header, and SQLite ignores a record that is cut off.
    digest: (path) => digestOf(readHead(path).head.subarray(0, LOG_HEADER_BYTES)),
    copy: copyFileSync,
  },
}

function digestOf(head: Buffer, size = 0): string {
  return createHash('sha256').update(head).update(`${size}`).digest('hex')
}

function readHead(path: string): { head: Buffer; size: number } {
  const file = openSync(path, 'r')
  try {
    const head = Buffer.alloc(HEAD_BYTES)
    const length = readSync(file, head, 0, HEAD_BYTES, 0)
    return { head: head.subarray(0, length), size: fstatSync(file).size }
  } finally {
    closeSync(file)
  }
}
