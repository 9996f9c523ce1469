import { CATEGORY_OPTIONS, type StandardType } from '../../../../shared/accountingStandards.ts'
import type { TemplateRow } from './templateRows.ts'

type Bounds = readonly [least: number, most: number]

/** How wide a field must be for its text, in widths of a digit. */
export function getAutoFitWidth(text: string, whenEmpty: string, bounds: Bounds): number {
  return clamp((text.trim() || whenEmpty).length + 2, bounds)
}

/** How wide a list must be for the longest of its options. */
export function getSelectAutoFitWidth(labels: readonly string[], bounds: Bounds): number {
  return clamp(Math.max(...labels.map((label) => label.length)) + 6, bounds)
}

function clamp(width: number, [least, most]: Bounds): number {
  return Math.min(most, Math.max(least, width))
}

/**
 * The columns of the grid, each as wide as its widest control. Names, targets and notes share the room that is left.
 */
export function fitColumns(
  rows: readonly TemplateRow[],
  standardType: StandardType,
  targetLabels: readonly string[],
): string {
  const widest = (texts: string[], whenEmpty: string, bounds: Bounds) =>
    Math.max(...['', ...texts].map((text) => getAutoFitWidth(text, whenEmpty, bounds)))
  const code = widest(
    rows.map((row) => row.code),
    '0000',
    [8, 12],
  )
  const name = widest(
    rows.map((row) => row.name),
    '一级科目名称',
    [14, 24],
  )
  const note = widest(
    rows.map((row) => row.note ?? ''),
    '备注说明',
    [12, 28],
  )
  const categories = CATEGORY_OPTIONS[standardType].map(({ label }) => label)
  const category = getSelectAutoFitWidth(categories, [12, 18])
  const direction = getSelectAutoFitWidth(['借', '贷'], [10, 12])
  const cashFlow = getSelectAutoFitWidth(['是', '否'], [12, 14])
  const enabled = getSelectAutoFitWidth(['是', '否'], [10, 12])
  const target = getSelectAutoFitWidth(targetLabels, [16, 44])
  return [
    // Wide enough for the hint of an empty field.
    `minmax(${code}ch, 72px)`,
    `minmax(${name}ch, 5fr)`,
    `minmax(${category}ch, 124px)`,
    `${direction}ch`,
    `minmax(${cashFlow}ch, 108px)`,
    `${enabled}ch`,
    `minmax(${target}ch, 3fr)`,
    `minmax(${note}ch, 3fr)`,
    '56px',
  ].join(' ')
}
