import { copyFileSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, extname } from 'node:path'
import { computeFileSha256, sanitizePathSegment } from '../../files/fileIntegrity.ts'
import { blameFile } from '../../runtime/explainError.ts'

export const MANIFEST_NAME = 'manifest.json'

/**
 * What Windows and macOS hide in a folder that somebody has looked at. It belongs to no package, makes none invalid and
 * keeps no folder alive.
 */
export const FOLDER_VIEWS = ['Thumbs.db', '.DS_Store']

/** File systems take names of 255 bytes, and a label gets a date or an extension behind it. */
const LABEL_BYTES = 200

export interface FileMeasure {
  checksum: string
  fileSize: number
}

export function measureFile(path: string): FileMeasure {
  const fileSize = requireRegularFile(path)
  try {
    return { checksum: computeFileSha256(path), fileSize }
  } catch (error) {
    throw blameFile(error, path)
  }
}

export function readJsonFile(path: string): unknown {
  requireRegularFile(path)
  return JSON.parse(readFileSync(path, 'utf8'))
}

/** Undefined for a file that cannot be read or holds no JSON. */
export function findJsonIn(path: string): unknown {
  try {
    return readJsonFile(path)
  } catch {
    return undefined
  }
}

/** Copies the file, with the folders above the target, and measures the copy. */
export function copyMeasured(fromPath: string, toPath: string): FileMeasure {
  requireRegularFile(fromPath)
  mkdirSync(dirname(toPath), { recursive: true })
  copyFileSync(fromPath, toPath)
  return measureFile(toPath)
}

export function isSameMeasure(first: FileMeasure, second: FileMeasure): boolean {
  return first.checksum === second.checksum && first.fileSize === second.fileSize
}

/** Free text as the beginning of a name that every system can store. */
export function toNameLabel(text: string, fallback: string): string {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(LABEL_BYTES))
  // On Windows "con.anything" is a device.
  return sanitizePathSegment(text.slice(0, read), fallback).replace(
    /^(con|prn|aux|nul|com\d|lpt\d)\./i,
    '$1_',
  )
}

/** The extension of a name, cut to what a shortened name can bear: no half character, and no dot or space last. */
export function toShortExtension(name: string): string {
  return extname(name)
    .slice(0, 16)
    .replace(/[\ud800-\udbff. ]+$/, '')
}

/** Answers the size. Nothing else is ever read from a package: a pipe or a device never ends. */
function requireRegularFile(path: string): number {
  const entry = statSync(path)
  if (!entry.isFile()) throw new Error(`不是普通文件，无法读取：${path}`)
  return entry.size
}
