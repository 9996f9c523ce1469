/*
 * Takes first-level subjects into a custom template by two ways, typed in the window and imported
 * from a workbook, then applies that template to a ledger made under another standard. The
 * downloaded workbook is filled in by addSubject between the download and the import, so the steps
 * depend on their order. The end of the test covers a missing name, saving and deleting a
 * template.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { test } from 'vitest'
import { FIRST_ENTRY_ROW, TEMPLATE_SHEET_NAME } from '../../main/services/templates/importWorkbook.ts'
import { choosePassword, createAppData, signIn, startDesktop } from '../support/desktop.ts'

test('subjects typed and imported reach a ledger that moves to their standard', async () => {
  const appData = createAppData()
  const file = join(appData, '医院科目.xlsx')
  const desktop = await startDesktop(appData)
  await choosePassword(desktop)
  await signIn(desktop)
  const { keyboard } = await desktop.mainPage()
  await desktop.press('新建账套')
  await desktop.type('账套名称', '晨光医院')
  await desktop.press('准则模板')
  await desktop.press('民间非营利组织会计制度')
  await desktop.press('确认创建')
  await desktop.see('晨光医院（民非）')

  await desktop.press('系统设置')
  await desktop.press('会计准则设置')
  await desktop.press('模板维护')
  await desktop.press('模板下载')
  await desktop.type('文件名', file)
  await desktop.press('保存')
  await desktop.see(`模板已生成：${file}`)
  await addSubject(file, ['1412', '药品', '资产类', '借', '否', '是'])

  await desktop.press('新增科目')
  // The keys go to whatever holds the focus, so this works only if adding a subject puts the
  // cursor in its code field.
  await keyboard.type('1413')
  await keyboard.press('Tab')
  await keyboard.type('卫生材料')
  await desktop.press('批量导入')
  // Turning down the file dialog must leave the page usable, with the typed row still there for
  // the import to be merged into.
  await desktop.press('取消')
  await desktop.press('批量导入')
  await desktop.type('文件名', file)
  await desktop.press('打开')
  await desktop.see('已合并导入 1 个一级科目模板条目')
  await desktop.see('当前条目数：158')
  await desktop.press('关闭')

  await desktop.press('应用此模板')
  await desktop.see('并附加 158 个自定义一级科目')
  await desktop.press('切换')
  // The same 158 appears as the template's entry count, in the question before the change and as
  // the ledger's subject count, so nothing got lost between them.
  await desktop.see('已应用企业会计准则（CAS）模板，当前账套科目数：158')

  await desktop.press('自定义模板')
  await desktop.press('新增科目')
  await keyboard.type('6002')
  await desktop.press('保存')
  await desktop.see('科目名称不能为空')
  await desktop.type('6002 名称', '医疗收入')
  await desktop.press('保存')
  await desktop.see('已保存 1 个自定义新增科目')
  await desktop.press('删除模板')
  await desktop.press('删除')
  await desktop.see('已删除自定义模板：未命名自定义模板')
})

/**
 * Overwrites the first entry row and writes the workbook back under the same name, so the import
 * reads the sheet as it was downloaded, apart from that row.
 */
async function addSubject(file: string, cells: string[]) {
  const workbook = new Workbook()
  await workbook.xlsx.load(readFileSync(file))
  workbook.getWorksheet(TEMPLATE_SHEET_NAME)!.getRow(FIRST_ENTRY_ROW).values = cells
  writeFileSync(file, await workbook.xlsx.writeBuffer())
}
