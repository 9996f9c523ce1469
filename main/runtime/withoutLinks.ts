import { realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'

/** The way to an entry may lead through links, to a folder that has moved to a larger disk. The entry is none. */
export function withoutLinksAbove(path: string): string {
  const folder = dirname(path)
  // Not the base name: that would drop a slash at the end, and make a file of what was meant as a folder.
  return join(withoutLinks(folder), path.slice(folder.length))
}

/** The real path of a file or folder, also before it exists. */
export function withoutLinks(path: string, realPathOf: (path: string) => string = realpathSync): string {
  if (!isAbsolute(path) || dirname(path) === path) return path
  try {
    return realPathOf(path)
  } catch {
    return join(withoutLinks(dirname(path), realPathOf), basename(path))
  }
}
