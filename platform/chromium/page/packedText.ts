import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

const compress = promisify(gzip)

/** Longer texts go packed. */
export const LONGEST_PLAIN_TEXT = 100_000

/**
 * The browser reads short texts several times as fast as a single long one, and closes the line over some ten
 * megabytes.
 */
export const PIECE_LENGTH = 0x10000

/** A text that the browser gets for a fraction of the time. */
export async function packText(text: string): Promise<string> {
  const packed = await compress(text, { level: 1 })
  return packed.toString('base64')
}

/** Runs in the page, from its own source. */
export async function unpackText(packed: string): Promise<string> {
  const text = atob(packed)
  const bytes = new Uint8Array(text.length)
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index)
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text()
}
