/*
 * Tests the import workbook for top-level subjects as a round trip through real files: the writer
 * makes a blank one, the test fills or damages it, and the reader turns it into a template or
 * refuses it. writeBlankWorkbook does the first step and importRows the whole way. Rows are given
 * by their number in the sheet, because where reading starts is part of what is tested.
 */
import { truncateSync } from 'node:fs'
import { join } from 'node:path'
import { type CellValue, Workbook } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import { createSuiteFolder } from '../../../test/support/temporaryFolder.ts'
import { readCustomTopLevelSubjectTemplateImport } from './readImportWorkbook.ts'
import { writeCustomTopLevelSubjectImportTemplate } from './writeImportWorkbook.ts'

const folder = createSuiteFolder()

async function writeBlankWorkbook(standardType: StandardType) {
  // Each standard has one path, which every call overwrites, so tests of the same standard must
  // not run at the same time. Nothing here creates the folder in between; the writer has to.
  const path = await writeCustomTopLevelSubjectImportTemplate(
    { userDataPath: join(folder, 'data') },
    join(folder, '导入 模板', `${standardType}.xlsx`),
    standardType,
  )
  const workbook = new Workbook()
  await workbook.xlsx.readFile(path)
  return { path, workbook }
}

/** Fills the rows, each under its number, into a blank workbook and reads it back. */
async function importRows(standardType: StandardType, rows: Record<number, CellValue[]>) {
  const { path, workbook } = await writeBlankWorkbook(standardType)
  for (const [rowNumber, values] of Object.entries(rows)) {
    workbook.getWorksheet('一级科目模板')!.getRow(Number(rowNumber)).values = values
  }
  // Saved and read again from disk, so the reader meets cells as a file holds them and not as they
  // were set.
  await workbook.xlsx.writeFile(path)
  return readCustomTopLevelSubjectTemplateImport(path, standardType)
}

test.each([
  ['enterprise' as const, ['1991', '2991', '6991'], [null, null, '4103']],
  ['npo' as const, ['1911', '4911', '5911'], [null, '3102', '3102']],
])('the examples of the %s workbook can be imported as they stand', async (standardType, codes, targets) => {
  const { workbook } = await writeBlankWorkbook(standardType)
  const examples = workbook.getWorksheet('填写示例')!
  // Rows 3 to 5 of the example sheet go into the same rows of the sheet that is read.
  const rows = Object.fromEntries(
    [3, 4, 5].map((number) => [number, examples.getRow(number).values as CellValue[]]),
  )
  const template = await importRows(standardType, rows)
  expect(template.entries.map((entry) => entry.code)).toEqual(codes)
  expect(template.entries.map((entry) => entry.carryForwardTargetCode)).toEqual(targets)
  expect(template.entries.every((entry) => entry.enabled)).toBe(true)
})

test.each([
  ['enterprise' as const, 'C3', ['资产类', '负债类', '共同类', '所有者权益类', '成本类', '损益类']],
  ['npo' as const, 'G200', ['3101 非限定性净资产', '3102 限定性净资产', '3201 以前年度净资产调整']],
])('the %s workbook offers the choices of %s', async (standardType, address, choices) => {
  const { workbook } = await writeBlankWorkbook(standardType)
  const list = workbook.getWorksheet('一级科目模板')!.dataValidations.find(address) as { formulae: string[] }
  // The list has to start in row 1 and stay in one column, which \1 enforces: "$A$1:$A$6" gives
  // column A and last row 6.
  const [, column, last] = /^'?选项数据'?!\$(\w)\$1:\$\1\$(\d+)$/.exec(list.formulae[0]!)!
  const options = workbook.getWorksheet('选项数据')!
  // Excel's own menu does not offer to show a sheet in this state.
  expect(options.state).toBe('veryHidden')
  expect(choices.map((_, index) => options.getCell(`${column}${index + 1}`).text)).toEqual(choices)
  // The comparison above covers only the expected choices; this one shows that the list ends with
  // them.
  expect(Number(last)).toBe(choices.length)
})

test('rows count from the third to the last, in any order; empty ones do not', async () => {
  // Row 2 lies above the first one read, so 1990 must not appear. Row 3 holds only white space,
  // one of it full-width, and counts as empty. Row 260 gives category and direction as "asset" and
  // 1 instead of the Chinese words.
  const template = await importRows('enterprise', {
    2: ['1990', '读不到', '资产类', '借'],
    3: ['\u3000', ' '],
    5: [2991, '负债', '负债类', '贷', '是', true],
    260: ['1991', '资产', 'asset', 1, null, null, null, new Date('2026-03-01')],
  })
  // 1991 comes first although it stands in the later row, and sortOrder follows that order. The
  // number 2991 becomes text, a date becomes its day, and an empty "enabled" cell reads as false.
  expect(template).toMatchObject({
    templateName: '企业一级科目导入模板',
    entryCount: 2,
    entries: [
      { code: '1991', sortOrder: 1, balanceDirection: 1, enabled: false, note: '2026-03-01' },
      { code: '2991', sortOrder: 2, isCashFlow: true, enabled: true },
    ],
  })
})

test('a failed formula is read as its error, also in a row whose cell is merged with it', async () => {
  const { path, workbook } = await writeBlankWorkbook('enterprise')
  const sheet = workbook.getWorksheet('一级科目模板')!
  // The result is the value that the file keeps beside the formula; the reader has to cope with an
  // error there instead of a text.
  const failed = { formula: 'VLOOKUP(1,A:B,2,0)', result: { error: '#N/A' as const } }
  sheet.getRow(3).values = ['1991', failed, '资产类', '借']
  sheet.getRow(4).values = ['1992', null, '资产类', '借']
  // After the merge B4 shows what B3 holds, so row 4 gets the error as its name although it was
  // filled with null.
  sheet.mergeCells('B3:B4')
  await workbook.xlsx.writeFile(path)
  const { entries } = await readCustomTopLevelSubjectTemplateImport(path, 'enterprise')
  expect(entries.map(({ name }) => name)).toEqual(['#N/A', '#N/A'])
})

test('a file that was cut off is refused', async () => {
  const { path } = await writeBlankWorkbook('npo')
  // An .xlsx file is a zip archive with its directory at the end, which the cut removes. The
  // workbook must be longer than 5000 bytes, or truncateSync would pad it instead.
  truncateSync(path, 5000)
  await expect(readCustomTopLevelSubjectTemplateImport(path, 'npo')).rejects.toThrow()
})

test('a code in two rows, and a workbook without the sheet, are refused', async () => {
  const row = ['1991', '资产', '资产类', '借']
  await expect(importRows('enterprise', { 3: row, 4: row })).rejects.toThrow('科目编码 1991 在导入模板中重复')
  const workbook = new Workbook()
  // The sheet of examples alone is not enough: the reader must not take it for the one to fill in.
  workbook.addWorksheet('填写示例')
  const path = join(folder, 'other.xlsx')
  await workbook.xlsx.writeFile(path)
  await expect(readCustomTopLevelSubjectTemplateImport(path, 'npo')).rejects.toThrow(
    '导入文件缺少“一级科目模板”工作表',
  )
})
