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
  const runs = new Map<string, Run>()
  font.layout = (text, _features, onlyWidth) => {
    const line: Run = { glyphs: [], positions: [], advanceWidth: 0 }
    for (const character of text) {
      const run = runs.getOrInsertComputed(character, shapeOnce)
      line.advanceWidth += run.advanceWidth
      if (onlyWidth) continue
      line.glyphs.push(...run.glyphs)
      line.positions.push(...run.positions)
    }
    return line
  }

  /** The library's run adds its width up anew whenever it is asked. */
  function shapeOnce(character: string): Run {
    const { glyphs, positions, advanceWidth } = font.layoutRun(character)
    return { glyphs, positions, advanceWidth }
  }
}
