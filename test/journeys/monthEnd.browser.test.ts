/*
 * Takes one ledger through a year end on screen: the carry-forward rules are repaired, a premature
 * closing is refused, profit and loss is carried forward and posted, the year is closed and at
 * last reopened. The setup books two vouchers without the screen, and the test builds on them step
 * by step, so its steps cannot change places. In the amounts given to and read from the books, a
 * debit is positive and a credit negative.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSubjectCommand } from '../../main/commands/accounts/accountCommands.ts'
import { type ApplicationPage, openApplicationPage } from '../support/applicationPage.ts'
import { type ClosingBooks, openClosingBooks } from '../support/features/closingBooks.ts'
import { createPageUser } from '../support/pageUser.ts'

const LOCKED = '当前会计期间（2025-12）已结账'

let books: ClosingBooks
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  books = await openClosingBooks({ name: '晨光商贸', startPeriod: '2025-12' })
  // Sub-accounts under 4103 mean that it is no longer a lowest-level account, so the rules that
  // aim at it become invalid.
  await books.run(createSubjectCommand, { parentCode: '4103', code: '410301', name: '经营' })
  await books.run(createSubjectCommand, { parentCode: '4103', code: '410302', name: '其他' })
  await books.book({ 1122: 500, 6001: -500 })
  await books.book({ 6602: 300, 2202: -300 })
  application = await openApplicationPage(books.db, books.admin.actor!)
  user = createPageUser(application.page)
})

afterAll(() => application?.page.browser().close())

test('a year is ended on screen, and opened again', async () => {
  const { see, press, openFeature, readPage } = user
  await openFeature('账务处理', '凭证录入')

  await openFeature('账套设置', '期末损益结转设置')
  await see('检测到 33 条现有规则的结转目标已不是允许的末级科目')
  await press('button', '恢复默认建议')
  // Sending 6001 elsewhere keeps the two results apart: its 500 ends on 410302, the 300 of 6602 on
  // 410301.
  await press('combobox', '6001 主营业务收入 结转目标科目')
  await press('option', '410302 其他')
  await press('button', '保存规则')
  await see('期末损益结转规则已保存，共更新 33 条规则')

  await openFeature('账务处理', '结账')
  await press('button', '执行结账')
  await press('button', '确定')
  await see('当前期间尚未执行损益结转，不能结账')

  await openFeature('账务处理', '期末损益结转')
  await press('button', '执行结转')
  // Two lines for the income of 500 and two for the expense of 300 make 4 lines and 800.00.
  await see('将按 4 条分录执行期末损益结转，结转金额 800.00。是否继续？')
  await press('button', '确定')
  await see('损益结转完成，已生成第 1 号结转凭证，后续需审核并记账后才能结账。')
  await see('当前期间存在 1 张未审核损益结转凭证')

  await openFeature('账务处理', '凭证管理')
  await see('结-0001')
  await press('checkbox', '全选当前列表凭证')
  for (const action of ['审核', '记账']) {
    await press('button', action)
    await see(`已${action} 1 张凭证`)
  }

  await openFeature('账务处理', '结账')
  await press('button', '执行结账')
  await see('当前为年末结账')
  await press('button', '确定')
  await see('结账完成，是否立即进入下一会计期间（2026-01）？')
  await press('button', '确定')
  await see('结账完成，已结转至 2026-01（共 4 条），已进入 2026-01')
  await see('结账状态：未结账')
  expect(books.readOpening('2026-01')).toEqual({ 1122: 500, 2202: -300, 410301: 300, 410302: -500 })
  await openFeature('账务处理', '凭证录入')
  await see('记-0001')
  expect(await readPage()).not.toContain('已结账')

  await press('textbox', '选择会计期间')
  await user.pressCommand('a')
  await user.type('2025-12⏎')
  await see(LOCKED)
  await openFeature('账务处理', '结账')
  await see('结账状态：已结账（')
  await press('button', '反结账')
  await press('button', '确定')
  await see('反结账完成，当前期间已恢复可编辑状态。')
  await openFeature('账务处理', '凭证录入')
  // December holds two ordinary vouchers, and the carry-forward voucher is numbered under its own
  // word, so 3 comes next.
  await see('记-0003')
  expect(await readPage()).not.toContain(LOCKED)
})
