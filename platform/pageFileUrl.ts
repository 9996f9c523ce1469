import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

/**
 * The one form in which the address of a local page file is written and compared, whatever blanks, "#", quotes or
 * Chinese letters its path has.
 */
export function pageFileUrl(path: string): string {
  return pathToFileURL(resolve(path)).href
}
