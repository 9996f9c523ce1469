import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

const compress = promisify(gzip)

/** Longer texts go packed. */
export const LONGEST_PLAIN_TEXT = 100_000

/**
 * The browser takes about a megabyte a second from us, and closes the line over some ten of them. Lists of records
 * shrink to a fifteenth.
 */
export async function packText(text: string): Promise<string> {
  const packed = await compress(text, { level: 1 })
  return packed.toString('base64')
}

/** Runs in the page, from its own source. */
export async function unpackText(packed: string): Promise<string> {
  const bytes = Uint8Array.from(atob(packed), (character) => character.charCodeAt(0))
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text()
}
