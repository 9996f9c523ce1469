import { closeSync, openSync, writeFileSync } from 'node:fs'

const PIECE_ROWS = 1000

/**
 * Writes the rows as `JSON.stringify(rows, null, 2)` would, and answers their number. Piece by piece: the entries
 * of a large year are longer than a text can be.
 */
export function writeJsonArrayFile(path: string, rows: Iterable<object>): number {
  const file = openSync(path, 'wx')
  let count = 0
  let piece: object[] = []
  function writePiece(): void {
    // Without the brackets and their line breaks.
    writeFileSync(file, `${count === 0 ? '[' : ','}\n${JSON.stringify(piece, null, 2).slice(2, -2)}`)
    count += piece.length
    piece = []
  }
  try {
    for (const row of rows) {
      if (piece.push(row) === PIECE_ROWS) writePiece()
    }
    if (piece.length > 0) writePiece()
    writeFileSync(file, count === 0 ? '[]' : '\n]')
    return count
  } finally {
    closeSync(file)
  }
}
