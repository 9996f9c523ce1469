import { realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'

/** The same file or folder by its real path, also before it exists. */
export function withoutLinks(path: string, realPathOf: (path: string) => string = realpathSync): string {
  if (!isAbsolute(path) || dirname(path) === path) return path
  try {
    return realPathOf(path)
  } catch {
    return join(withoutLinks(dirname(path), realPathOf), basename(path))
  }
}
