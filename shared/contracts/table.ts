/** A table as books, statements, their files and their printed pages present it. */

export interface TableColumn {
  key: string
  /** May hold a line break. */
  label: string
  align?: 'left' | 'center' | 'right'
}

export interface TableRow {
  /** Not always unique: rows are told apart by their position. */
  key: string
  rowType?: 'data' | 'subtotal' | 'total'
  /** The cells belong to the columns by position. */
  cells: TableCell[]
}

export interface TableCell {
  /** An amount is in cents in a statement, and in yuan in a table for export or print. */
  value: string | number | null
  isAmount?: boolean
  /** The level of the row's subject, 1 at the top. */
  indentLevel?: number
  /** On paper the text wraps and shrinks to fit its cell. */
  fitMode?: 'wrap-shrink'
}
