import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

const compress = promisify(gzip)

/** Longer texts go in pieces. */
export const LONGEST_PLAIN_TEXT = 100_000

/**
 * The browser reads short texts several times as fast as a single long one, and closes the line over some ten
 * megabytes.
 */
const PIECE_LENGTH = 0x10000

/** A long text whose middle is Base64 holds a picture. That is packed already, and goes faster as it is. */
export function isWorthPacking(text: string): boolean {
  const middle = text.length >> 1
  return /[^A-Za-z0-9+/]/.test(text.slice(middle, middle + 4096))
}

/** No piece ends in the middle of a character. */
export function splitText(text: string): string[] {
  const pieces: string[] = []
  for (let start = 0; start < text.length; start += pieces.at(-1)!.length) {
    const end = start + PIECE_LENGTH
    const isInCharacter = (text.codePointAt(end - 1) ?? 0) > 0xffff
    pieces.push(text.slice(start, isInCharacter ? end + 1 : end))
  }
  return pieces
}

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
