import type { StandardType } from '../../../shared/accountingStandards.ts'

/** What the writer and the reader of the import workbook must agree on. */

export const IMPORT_TEMPLATE_NAME_BY_STANDARD: Record<StandardType, string> = {
  enterprise: '企业一级科目导入模板',
  npo: '民非一级科目导入模板',
}

export const TEMPLATE_SHEET_NAME = '一级科目模板'

/** The title and the headers take the rows above. */
export const FIRST_ENTRY_ROW = 3

/** The columns from A on: the field that a column fills, and its header. */
export const TEMPLATE_COLUMNS = [
  { field: 'code', header: '科目编码' },
  { field: 'name', header: '科目名称' },
  { field: 'category', header: '科目类别' },
  { field: 'balanceDirection', header: '余额方向' },
  { field: 'isCashFlow', header: '现金流量科目' },
  { field: 'enabled', header: '是否启用' },
  { field: 'carryForwardTargetCode', header: '期末结转目标科目' },
  { field: 'note', header: '备注' },
] as const
