/*
 * Reads folders, file details and starting places from disk for the file chooser. Apart from
 * listing a folder, which rejects when it can't be read, failed look-ups become ordinary values:
 * undefined, false, null or an entry left out. Callers can therefore probe paths that may be
 * missing, locked or on a lost drive without handling errors.
 */
import { access, readdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { FileDetails, FolderListing, Place } from './fileQuestions.ts'

/** Lists a folder without its hidden entries, and only the files that `admitsFile` lets through. */
export async function listFolder(
  path: string,
  admitsFile: (name: string) => boolean,
): Promise<FolderListing> {
  const entries = await readdir(path, { withFileTypes: true })
  const folders: string[] = []
  const files: string[] = []
  const links: string[] = []
  for (const entry of entries) {
    if (isHidden(entry.name)) continue
    if (entry.isDirectory()) folders.push(entry.name)
    else if (entry.isSymbolicLink()) links.push(entry.name)
    else if (entry.isFile() && admitsFile(entry.name)) files.push(entry.name)
  }
  // An entry for a link tells nothing about its target, so only links cost an extra look-up. A
  // broken link matches neither branch and is left out.
  await Promise.all(
    links.map(async (name) => {
      const target = await findStats(join(path, name))
      if (target?.isDirectory()) folders.push(name)
      else if (target?.isFile() && admitsFile(name)) files.push(name)
    }),
  )
  return { path, folders, files, isMissing: false }
}

export function findStats(path: string) {
  return stat(path).catch(() => undefined)
}

export async function isFolder(path: string): Promise<boolean> {
  return (await findStats(path))?.isDirectory() ?? false
}

/** The folder itself, or the nearest one above it that exists. */
export async function nearestFolder(path: string): Promise<string> {
  let folder = path
  // The root is its own parent, which ends the loop. If only /a exists, /a/b/c gives /a.
  while (!(await isFolder(folder)) && dirname(folder) !== folder) folder = dirname(folder)
  return folder
}

/**
 * The result keeps the order and length of names, with null where the look-up fails, so the page
 * can match them by index.
 */
export function listDetails(folder: string, names: string[]): Promise<(FileDetails | null)[]> {
  return Promise.all(
    names.map(async (name) => {
      const stats = await findStats(join(folder, name))
      return stats ? { sizeBytes: stats.size, modifiedMs: stats.mtimeMs } : null
    }),
  )
}

/** The places at hand beside the list: documents, home, and the drives of Windows or the root elsewhere. */
export async function listPlaces(paths: { documents: string; home: string }): Promise<Place[]> {
  const places: Place[] = [
    { label: '文档', icon: 'documents', path: paths.documents },
    { label: '个人文件夹', icon: 'home', path: paths.home },
  ]
  const found = await Promise.all(places.map((place) => isFolder(place.path)))
  return [...places.filter((_, index) => found[index]), ...(await listDrives())]
}

async function listDrives(): Promise<Place[]> {
  if (process.platform !== 'win32') return [{ label: '计算机', icon: 'drive', path: '/' }]
  const letters = Array.from({ length: 26 }, (_, index) => String.fromCharCode(65 + index))
  // All letters are asked at once: silent drives together cost about 300 ms, not 300 ms each.
  const drives = await Promise.all(letters.map((letter) => answersSoon(`${letter}:\\`)))
  return letters
    .filter((_, index) => drives[index])
    .map((letter) => ({ label: `${letter}: 盘`, icon: 'drive', path: `${letter}:\\` }))
}

/** A network drive that has gone lets a question hang for many seconds: it is left out. */
function answersSoon(path: string): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>()
  const timer = setTimeout(() => resolve(false), 300)
  // Whichever comes first, the timer or the access, settles the promise; a later result is
  // ignored.
  access(path).then(
    () => resolve(true),
    () => resolve(false),
  )
  return promise.finally(() => clearTimeout(timer))
}

function isHidden(name: string): boolean {
  return name.startsWith('.') || (process.platform === 'win32' && name.startsWith('$'))
}
