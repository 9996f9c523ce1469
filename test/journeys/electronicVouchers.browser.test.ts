/*
 * Takes one PDF invoice through the desktop application, mostly by keyboard, from its receipt to a
 * saved voucher. Later steps need the state that earlier ones reached: verification comes before
 * extraction, and extraction before the pre-filled voucher.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { localDate } from '../../renderer/ui/fields/calendarText.ts'
import { choosePassword, signIn, startDesktop } from '../support/desktop.ts'
import { pdfOf } from '../support/features/documentBooks.ts'
import { createPageUser } from '../support/pageUser.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

test('an invoice is received, verified, extracted and booked from its pre-filled voucher', async () => {
  const sourcePath = join(createTemporaryFolder(), '电子发票.pdf')
  writeFileSync(sourcePath, pdfOf('一'))
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  const page = await desktop.mainPage()
  const { openFeature, type } = createPageUser(page)
  await desktop.press('新建账套')
  await desktop.type('账套名称', '晨光商贸')
  await desktop.press('确认创建')
  await desktop.see('晨光商贸（企业）')

  await openFeature('账务处理', '电子凭证')
  await desktop.see('暂无电子凭证')
  await desktop.type('原件绝对路径', sourcePath)
  await type('⏎')
  await desktop.see('原件已接收，请选择记录完成核验')
  // Once the list has been read, the field has the focus again.
  await page.waitForSelector('[name="sourcePath"]:enabled:focus')
  await type(`${sourcePath}⏎`)
  await desktop.see('文件操作未完成，请按操作 ID 查询处理状态。原因：检测到重复电子凭证，已阻止重复入账')

  await desktop.press('电子发票.pdf')
  await desktop.type('人工核验依据', '已在税务平台查验')
  // Tab, a blank to tick the box, then Tab and Enter to submit.
  await type('⇥ ⇥⏎')
  await desktop.see('人工核验申请已处理，请以记录最新状态为准')
  await desktop.type('来源号码', '04400')
  await type(`⇥${localDate()}⇥123.45⇥青禾餐饮⇥⏎`)
  await desktop.see('结构化已复核')
  await desktop.press('打开凭证预填（待复核保存）')
  await desktop.see('来源金额：123.45 元')
  // Enter moves from cell to cell. The first keeps the pre-filled summary, then 1122 gets 123.45
  // as its debit. Two more pass the empty credit and the next summary, and 2202 skips its debit to
  // take 123.45 as its credit.
  await type('⏎1122⏎123.45⏎⏎⏎2202⏎⏎123.45')
  await desktop.press('保存')
  await desktop.see('凭证已保存（记-0001）')

  await openFeature('账务处理', '电子凭证')
  await desktop.press('刷新')
  await desktop.see('凭证 #1')
})
