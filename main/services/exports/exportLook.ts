import type { Fill } from '@cj-tech-master/excelts'

// What the exported books and statements have in common.

/** The rows that hold sums, in a workbook and on a page. */
export const HIGHLIGHT_COLOURS = { subtotal: 'ecfdf5', total: 'eff6ff' }

export const SHEET_FONT = '宋体'
export const SHEET_AMOUNT_FORMAT = '#,##0.00'

const THIN = { style: 'thin' } as const
export const CELL_BORDER = { top: THIN, left: THIN, bottom: THIN, right: THIN }

export function fillWith(colour: string): Fill {
  return { type: 'pattern', pattern: 'solid', fgColor: { argb: `FF${colour.toUpperCase()}` } }
}
