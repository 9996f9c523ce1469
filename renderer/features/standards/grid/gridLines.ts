import type { TemplateRow } from './templateRows.ts'

/** Rows under a heading, in the order in which they show. */
export interface RowGroup {
  title: string
  note?: string
  rows: readonly TemplateRow[]
  /** Stands in the place of the rows while there are none. */
  empty?: string
}

interface Place {
  key: string
  /** How far below the top of the grid the line begins, in pixels. */
  top: number
  height: number
}

export interface GridText extends Place {
  text: string
  note?: string
  isHeading: boolean
}

export interface GridRow extends Place {
  row: TemplateRow
}

const ROW_HEIGHT = 32
const TEXT_HEIGHT = 36

/** Headings and rows, one below the other. */
export function layOutLines(groups: readonly RowGroup[]): (GridText | GridRow)[] {
  let bottom = 0
  const place = (key: string, height: number): Place => {
    bottom += height
    return { key, top: bottom - height, height }
  }
  return groups.flatMap(({ title, note, rows, empty }) => [
    { ...place(title, TEXT_HEIGHT), text: title, note, isHeading: true },
    ...rows.map((row) => ({ ...place(row.localId, ROW_HEIGHT), row })),
    ...(rows.length === 0 && empty ? [{ ...place(empty, TEXT_HEIGHT), text: empty, isHeading: false }] : []),
  ])
}
