import { readFile } from 'node:fs/promises'
import type { Cell } from '@cj-tech-master/excelts'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { CustomTopLevelSubjectTemplate } from '../../../shared/contracts/subjectTemplates.ts'
import {
  FIRST_ENTRY_ROW,
  IMPORT_TEMPLATE_NAME_BY_STANDARD,
  TEMPLATE_COLUMNS,
  TEMPLATE_SHEET_NAME,
} from './importWorkbook.ts'
import { normalizeTemplate } from './topLevelTemplate.ts'

/** Reads a filled-in import workbook. Nothing is stored. */
export async function readCustomTopLevelSubjectTemplateImport(
  filePath: string,
  standardType: StandardType,
): Promise<CustomTopLevelSubjectTemplate> {
  return normalizeTemplate(standardType, {
    templateName: IMPORT_TEMPLATE_NAME_BY_STANDARD[standardType],
    updatedAt: new Date().toISOString(),
    entries: await readRows(filePath),
  })
}

/** Columns go by their place, whatever their header says. */
async function readRows(filePath: string): Promise<Record<string, string>[]> {
  const { Workbook } = await import('@cj-tech-master/excelts')
  const workbook = new Workbook()
  // Given the whole content, the reader refuses a file that was cut off; reading by itself it never ends.
  await workbook.xlsx.load(await readFile(filePath))
  const sheet = workbook.getWorksheet(TEMPLATE_SHEET_NAME)
  if (!sheet) throw new Error(`导入文件缺少“${TEMPLATE_SHEET_NAME}”工作表`)
  const rows: Record<string, string>[] = []
  // Visits only the rows that exist: a formatted column makes the last row number 1,048,576.
  sheet.eachRow((row, rowNumber) => {
    if (rowNumber < FIRST_ENTRY_ROW) return
    const cells = TEMPLATE_COLUMNS.map(({ field }, index) => [field, readText(row.getCell(index + 1))])
    if (cells.some(([, text]) => text)) rows.push(Object.fromEntries(cells))
  })
  return rows
}

/** What a cell shows. Merged cells all show the first one's content, and a failed formula its error: #N/A. */
function readText({ master }: Cell): string {
  const value = master.result ?? master.value
  // A sheet's dates have no time zone: the reader gives them as midnight in UTC.
  if (value instanceof Date && !Number.isNaN(value.getTime())) return value.toISOString().slice(0, 10)
  const isError = typeof value === 'object' && value !== null && 'error' in value
  return isError ? value.error : master.text.trim()
}
