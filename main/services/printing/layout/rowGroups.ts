import type { TableRow } from '../../../../shared/contracts/table.ts'

export interface TableRowGroups {
  /** The rows of each page, in order. A table without rows has one empty page. */
  rowKeyGroups: string[][]
  /** The rows that are by themselves taller than a page; each has a page of its own. */
  oversizeRowKeys: string[]
}

/** Fills page after page with rows of these heights, estimated or measured. A row that exactly fills a page stays. */
export function groupRowsByHeight(
  rows: readonly Pick<TableRow, 'key'>[],
  heights: readonly number[],
  availableHeight: number,
): TableRowGroups {
  let page: string[] = []
  let filledHeight = 0
  const groups: TableRowGroups = { rowKeyGroups: [page], oversizeRowKeys: [] }
  rows.forEach(({ key }, index) => {
    const height = heights[index]!
    if (page.length > 0 && filledHeight + height > availableHeight) {
      page = []
      filledHeight = 0
      groups.rowKeyGroups.push(page)
    }
    if (height > availableHeight) groups.oversizeRowKeys.push(key)
    page.push(key)
    filledHeight += height
  })
  return groups
}
