/*
 * Sets up a ledger with two sub-accounts and opening amounts, almost wholly by keyboard, so that
 * the resting place of the focus is tested along with the data. Text is often typed without
 * choosing a field first.
 */
import { expect, test } from 'vitest'
import { ADMIN_PASSWORD, choosePassword, startDesktop } from '../support/desktop.ts'
import { createPageUser } from '../support/pageUser.ts'

test('from an empty installation to a ledger with balanced opening amounts, by keyboard', async () => {
  const desktop = await startDesktop()
  await choosePassword(desktop)
  const page = await desktop.mainPage()
  const { see, type, goTo, chooseByKeys, pressCommand } = createPageUser(page)

  await see('登录')
  await type(`admin⇥${ADMIN_PASSWORD}⏎`)
  await see('新建账套')
  await goTo('新建账套')
  await type('⏎')
  await see('纳税人识别号')
  await type('晨光商贸⏎')
  await see('晨光商贸（企业）')

  await openFeature('会计科目设置')
  for (const [parent, code, name] of [
    ['1002', '100201', '工商银行'],
    ['2202', '220201', '青禾食品厂'],
  ] as const) {
    await goTo('新增科目')
    await type('⏎')
    await see('继承类别')
    await goTo('上级科目')
    await chooseByKeys(parent)
    await goTo('科目编码')
    await type(`${code}⇥${name}⏎`)
    await see('科目创建成功')
  }

  await openFeature('期初数录入')
  await see('库存现金')
  await type('1200.5⏎')
  await pressCommand('f')
  // Enter leads from the search to the amount and back to the search. Debits of 1,200.50 and
  // 88,799.50 make 90,000 against a credit of 50,000, hence the difference of 40,000.
  await type('工商银行⏎88799.5⏎4001⏎50000⏎')
  await see('差额 40,000.00')
  await desktop.closeWindow()
  await see('期初数录入 · ')
  await goTo('前往处理')
  await type('⏎')
  expect(await page.$eval(':focus', (field) => field.ariaLabel)).toBe('1001 库存现金 借方金额')

  await pressCommand('f')
  // No Enter follows the amount, so saving must include a field that is still being edited.
  await type('青禾⏎40000')
  await pressCommand('s')
  await see('期初余额保存成功')
  await desktop.closeWindow()
  await desktop.press('确认关闭')
  expect(await desktop.ended).toBe(0)

  async function openFeature(title: string) {
    await goTo('账套设置')
    await type('⏎')
    await goTo(title)
    await type('⏎')
  }
})
