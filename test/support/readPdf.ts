import { execFileSync } from 'node:child_process'

/** A run of text without spaces. Its box is in points, measured from the sheet's upper left corner. */
export type PdfWord = { text: string; left: number; top: number; right: number; bottom: number }

export type PdfPage = {
  /** In points: A4 is 595 by 842. */
  width: number
  height: number
  /** Line by line, as it stands on the sheet. */
  text: string
  words: PdfWord[]
}

export const POINTS_PER_MM = 72 / 25.4

/** What a reader sees on each sheet of a PDF, given as a path or as bytes. A file that is no PDF throws. */
export function readPdf(pdf: string | Uint8Array): PdfPage[] {
  const texts = runPdfToText(pdf, '-layout').split('\f')
  const sheets = runPdfToText(pdf, '-bbox').matchAll(/<page width="(.+?)" height="(.+?)">(.*?)<\/page>/gs)
  return [...sheets].map(([, width, height, content = ''], index) => ({
    width: Number(width),
    height: Number(height),
    text: texts[index] ?? '',
    words: readWords(content),
  }))
}

/** Whether anything, a mere line too, is drawn on the first sheet below this many points from its upper edge. */
export function hasInkBelow(path: string, top: number): boolean {
  const image = execFileSync('pdftoppm', ['-gray', '-r', '72', '-l', '1', '-y', String(top), path])
  const greys = image.subarray(image.indexOf('\n255\n') + 5)
  return greys.some((grey) => grey < 128)
}

function runPdfToText(pdf: string | Uint8Array, mode: '-layout' | '-bbox'): string {
  const isPath = typeof pdf === 'string'
  return execFileSync('pdftotext', [mode, '-enc', 'UTF-8', isPath ? pdf : '-', '-'], {
    input: isPath ? undefined : pdf,
    encoding: 'utf8',
    maxBuffer: 2 ** 30,
    stdio: 'pipe',
  })
}

const WORD = /<word xMin="(.+?)" yMin="(.+?)" xMax="(.+?)" yMax="(.+?)">(.*?)<\/word>/gs
const ENTITIES: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }

function readWords(content: string): PdfWord[] {
  return [...content.matchAll(WORD)].map(([, left, top, right, bottom, text = '']) => ({
    text: text.replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity),
    left: Number(left),
    top: Number(top),
    right: Number(right),
    bottom: Number(bottom),
  }))
}
