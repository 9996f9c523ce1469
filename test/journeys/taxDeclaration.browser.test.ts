/*
 * Exports the yearly tax workbook of a non-profit ledger through the desktop window and finds the
 * taxpayer number in it. The export is refused twice on the way, first without a number and then
 * with one that is typed but not saved, so saving has to come before the export.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import { choosePassword, signIn, startDesktop } from '../support/desktop.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

const NUMBER = '51110000500312345X'

test("an association's taxpayer number is saved, and its declaration exported", async () => {
  const folder = createTemporaryFolder()
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  await desktop.press('新建账套')
  await desktop.type('账套名称', '晨光协会')
  await desktop.press('准则模板')
  await desktop.press('民间非营利组织会计制度')
  await desktop.press('确认创建')
  await desktop.see('晨光协会（民非）')

  await desktop.press('报表输出')
  await desktop.press('税务模板')
  await desktop.press('导出税务模板')
  await desktop.see('请先填写纳税人识别号/统一社会信用代码')
  // Typed with spaces around it; the field, once saved, and the workbook must both show the bare
  // number.
  await desktop.type('纳税人识别号/统一社会信用代码', ` ${NUMBER} `)
  await desktop.press('导出税务模板')
  await desktop.see('请先保存纳税人识别号后再导出税务模板')
  await desktop.press('保存纳税人识别号')
  await desktop.see('纳税人识别号已保存')
  const page = await desktop.mainPage()
  // The focused element is read as an input, so this checks two things at once: the focus is in
  // the number field and the spaces are gone.
  await expect
    .poll(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value))
    .toBe(NUMBER)

  await desktop.press('选择目录')
  await desktop.type('文件夹', folder)
  await desktop.press(`选择“${folder}”`)
  await desktop.see(`输出目录已更新：${folder}`)
  await desktop.press('年报')
  await desktop.type('年度', '2025')
  await desktop.press('导出税务模板')
  // For a yearly declaration the name carries the first and last day of the chosen year, here
  // 2025.
  const name = '晨光协会_税务模板_2025年年报_2025-01-01_2025-12-31.xlsx'
  await desktop.see(`年报税务模板已导出：${join(folder, name)}`)

  expect(readdirSync(folder)).toEqual([name])
  const workbook = new Workbook()
  await workbook.xlsx.readFile(join(folder, name))
  expect(workbook.getWorksheet('资产负债表')!.getCell('C3').value).toBe(NUMBER)
})
