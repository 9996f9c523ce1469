import type { Cell, CellValue } from '@cj-tech-master/excelts'

/** The other cells of a merged range show the first one's formula, but have none. */
export function cellHasFormula(cell: Cell): boolean {
  return Boolean(cell.formula)
}

/** Sets what a reader sees who doesn't recalculate. The formula stays, and a cell without one stays as it is. */
export function setFormulaResult(cell: Cell, result: string | number): void {
  if (cellHasFormula(cell)) cell.value = { formula: cell.formula!, result }
}

export function getCellText(cell: Cell): string {
  return cellHasFormula(cell) ? toText(cell.result ?? cell.formula) : toText(cell.value)
}

/** Names the cell as a formula does: 资产负债表!D12. */
export function describeCell(cell: Cell): string {
  return `${cell.worksheet.name}!${cell.address}`
}

function toText(value: CellValue): string {
  if (value == null) return ''
  if (typeof value !== 'object') return String(value)
  if ('richText' in value && value.richText) return value.richText.map((run) => run.text).join('')
  return 'text' in value ? toText(value.text) : String(value)
}
