/*
 * Follows two statements through the desktop window, from generating them to an empty list. The
 * query page works on the two made at the start, so the counts in its messages stay at 2 for both
 * export and deletion. The exported PDFs are read back to see that each holds its own title and
 * the ledger's name.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { choosePassword, signIn, startDesktop } from '../support/desktop.ts'
import { readPdf } from '../support/readPdf.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

test('two statements are generated, found again, handed out together and deleted', async () => {
  const folder = createTemporaryFolder()
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  await desktop.press('新建账套')
  await desktop.type('账套名称', '晨光商贸')
  await desktop.press('确认创建')
  await desktop.see('晨光商贸（企业）')

  for (const title of ['资产负债表', '现金流量表']) {
    await desktop.press('报表输出')
    await desktop.press(title)
    await desktop.press('生成并保存')
    await desktop.see('生成报表后弹出的独立查看框')
    await desktop.press('关闭')
    await desktop.see(`已生成并保存 ${title}`)
  }
  // The page still shows the cash flow statement from the last round, so this asks for the same
  // type and period again.
  await desktop.press('生成并保存')
  await desktop.see('已存在同会计期间同类型的报表')

  await desktop.press('报表输出')
  await desktop.press('报表查询')
  await desktop.press('全选当前筛选结果')
  await desktop.press('批量导出 PDF')
  await desktop.type('文件夹', folder)
  await desktop.press(`选择“${folder}”`)
  await desktop.see(`已批量导出 2 份报表：${folder}`)
  // Spacing in the PDF text depends on layout, so it is removed. Title, label and ledger name then
  // come to 5 + 5 + 4 = 14 characters.
  const titles = readdirSync(folder).map((name) => readPdf(join(folder, name))[0]!.text.replace(/\s/g, ''))
  expect(titles.map((text) => text.slice(0, 14)).sort()).toEqual([
    '现金流量表编制单位：晨光商贸',
    '资产负债表编制单位：晨光商贸',
  ])

  await desktop.press('批量删除')
  await desktop.see('确定要批量删除已勾选的 2 张报表吗？')
  await desktop.press('确定')
  await desktop.see('已批量删除 2 张报表')
  const page = await desktop.mainPage()
  // The focus may move a little after the message appears, hence the polling. A keyboard user must
  // land on a control that is still of use once the reports are gone.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('刷新清单')
  await desktop.press('刷新清单')
  await desktop.see('暂无匹配的报表记录')
})
