interface Run {
  glyphs: unknown[]
  positions: unknown[]
  advanceWidth: number
}

interface EmbeddedFont {
  layoutRun(text: string): Run
  layout(text: string, features: unknown, onlyWidth?: boolean): Run
}

/**
 * pdfkit shapes every distinct word and keeps it, and in a book nearly every amount and summary is one. Chinese and
 * digits need no shaping, so the document's present font is made to join runs of single characters instead.
 * This leans on the insides of the pinned version; the test that reads a PDF back guards it.
 */
export function layOutByCharacter(document: PDFKit.PDFDocument): void {
  const font = (document as unknown as { _font: EmbeddedFont })._font
  const runs = new Map<number, Run>()
  font.layout = (text, _features, onlyWidth) => {
    const line: Run = { glyphs: [], positions: [], advanceWidth: 0 }
    for (let index = 0; index < text.length; index++) {
      const codePoint = text.codePointAt(index)!
      if (codePoint > 0xffff) index++
      const run = runs.get(codePoint) ?? shapeOnce(codePoint)
      line.advanceWidth += run.advanceWidth
      if (onlyWidth) continue
      for (const glyph of run.glyphs) line.glyphs.push(glyph)
      for (const position of run.positions) line.positions.push(position)
    }
    return line
  }

  /** The library's run adds its width up anew whenever it is asked. */
  function shapeOnce(codePoint: number): Run {
    const { glyphs, positions, advanceWidth } = font.layoutRun(String.fromCodePoint(codePoint))
    return runs.getOrInsert(codePoint, { glyphs, positions, advanceWidth })
  }
}
