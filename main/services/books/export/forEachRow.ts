import { setImmediate } from 'node:timers/promises'

const ROWS_BETWEEN_PAUSES = 500

/** Goes through a long table without holding the process: other requests are answered, and written bytes drain. */
export async function forEachRow<Row>(rows: readonly Row[], visit: (row: Row) => void): Promise<void> {
  for (const [index, row] of rows.entries()) {
    if (index % ROWS_BETWEEN_PAUSES === 0) await setImmediate()
    visit(row)
  }
}
