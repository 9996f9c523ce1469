/*
 * Drives the subject and auxiliary pages in a real browser, by keys and mouse, on a test database
 * with two ledgers. The tests share one page and one database and run in order, so some build on
 * what earlier ones made, deleted or left open. They cover saving, walking by keys, what a list
 * takes when it is left, and answers that come late.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAuxiliaryItemCommand } from '../../../main/commands/accounts/accountCommands.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

/**
 * The texts by which the ledgers are chosen on the page: the name given at creation, with an
 * addition in brackets.
 */
const COMPANY = '示例公司（企业）'
const CHARITY = '示例基金会（民非）'

let application: ApplicationPage
let page: Page
let user: ReturnType<typeof createPageUser>

// Both ledgers have a customer K1, under different names, so a name on the page tells whose items
// are shown. The company has K2 as well, which the deletion test needs.
beforeAll(async () => {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const charityId = await createTestLedger(admin, { name: '示例基金会', standard: 'npo' })
  const companyId = await createTestLedger(admin, { name: '示例公司' })
  const items = [
    { ledgerId: charityId, category: 'customer', code: 'K1', name: '受助人' },
    { ledgerId: companyId, category: 'customer', code: 'K1', name: '第一客户' },
    { ledgerId: companyId, category: 'customer', code: 'K2', name: '第二客户' },
  ]
  for (const item of items) await runCommand(admin, createAuxiliaryItemCommand, item)
  application = await openApplicationPage(db, admin.actor!)
  page = application.page
  user = createPageUser(page)
})

// If the setup fails before there is a page, the optional call leaves nothing to close.
afterAll(() => page?.browser().close())

// Leaves the subject 100101 below 1001, which the next test walks to.
test('a custom item is made, and a subject that is broken down by it', async () => {
  await user.openFeature('账套设置', '辅助账设置')
  await user.press('tab', '自定义')
  await user.press('button', '新增辅助账')
  await typeFields('Z1', '货车')
  await user.see('辅助账新增成功')

  await user.openFeature('账套设置', '会计科目设置')
  await user.press('button', '新增科目')
  // Ticks the custom kind without choosing an item of it, so the first Enter must be refused. Once
  // the item is ticked, the same form is saved with the values typed before.
  await user.press('checkbox', '自定义')
  await page.focus('[placeholder="例如：112201"]')
  await typeFields('100101', '备用金')
  await user.see('自定义辅助项至少选择一个明细')
  await user.press('checkbox', '货车')
  await user.press('button', '保存')
  await user.see('科目创建成功')
  await user.see('备用金')
})

test('the arrow keys walk through the tree, and Enter opens the subject', async () => {
  await user.press('button', '全部收起')
  await page.focus('[aria-label="会计科目"]')
  // From a collapsed tree: down to the category, right to open it, down to 1001, right to open
  // that, down to 100101, and Enter to edit it.
  await user.pressKeys('ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter')
  await user.see('编辑会计科目')
  // The parent and the code can't be edited here and are skipped by Tab, so the focus starts in
  // the name.
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('备用金')
  await user.pressKeys('Escape')
  // The focus returns to the table some time after Escape, so the test waits for it before it goes
  // on.
  await page.waitForFunction(() => document.activeElement?.getAttribute('aria-label') === '会计科目')
  await user.press('button', '全部收起')
})

// First takes 1001 by typing, then moves up from it towards the heading and leaves with Tab. The
// choice must still be 1001.
test('a heading between the subjects is never taken', async () => {
  const readChoice = () => page.$eval('[role="dialog"] [role="combobox"]', (list) => list.textContent)
  await user.press('button', '新增科目')
  await user.openList('上级科目')
  await user.type('1001⏎')
  await expect.poll(readChoice).toBe('1001 库存现金')
  await user.openList('上级科目')
  await user.pressKeys('ArrowUp', 'Tab')
  await user.settle(() => {})
  // Read once after settling. A poll would pass at once on the old value, even if a wrong one came
  // later.
  expect(await readChoice()).toBe('1001 库存现金')
  await user.press('button', '取消')
})

test('a supplier is entered without a pause, from its category on', async () => {
  await user.openFeature('账套设置', '辅助账设置')
  await user.press('tab', '客户')
  await user.press('button', '新增辅助账')
  await user.goTo('所属分类', 'back')
  // Quick hands press the next key before the last one is up.
  await Promise.all((['ArrowDown', 'ArrowDown', 'Tab'] as const).map((key) => page.keyboard.press(key)))
  await typeFields('G1', '供货方')
  await user.see('辅助账新增成功')
  await user.press('tab', '供应商')
  await user.see('供货方')
})

// Deletes K1, the first customer, by keys alone. The next Enter must then open K2 without another
// arrow key. K2 has to remain, as the last test looks for its name.
test('after a deletion the keys go on at the next item', async () => {
  await user.openFeature('账套设置', '辅助账设置')
  await user.press('tab', '客户')
  await page.focus('[aria-label="辅助账档案"]')
  await user.pressKeys('ArrowDown', 'Tab', 'Tab', 'Enter')
  await user.press('button', '确定')
  await user.see('辅助账删除成功')
  await user.pressKeys('Enter')
  await user.see('修改辅助账')
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('K2')
  await user.pressKeys('Escape')
})

// `user` is still unset when this table is built, so each case wraps its call in a function that
// runs later. The dialogs start at the customer category because the test before left that tab
// chosen.
test.each([
  { title: 'Tab takes', leave: () => user.pressKeys('Tab'), category: '供应商' },
  { title: 'a press elsewhere takes', leave: pressTitle, category: '供应商' },
  { title: 'Escape drops', leave: () => user.pressKeys('Escape'), category: '客户' },
])('$title what the keys have found in a list, not what the mouse passes', async ({ leave, category }) => {
  const readCategory = () => page.$eval('[role="dialog"] [role="combobox"]', (list) => list.textContent)
  const passDepartment = () => page.hover('::-p-aria([role="option"][name="部门"])')
  await user.press('button', '新增辅助账')
  await user.openList('所属分类')
  await passDepartment()
  await leave()
  await user.settle(() => {})
  // So far just the mouse has passed an option, so all three ways of leaving must keep the
  // customer.
  expect(await readCategory()).toBe('客户')

  // Now a key has moved to the supplier before the mouse passes the department. Tab and the press
  // take the supplier, Escape goes back to the customer, and the department is taken in no case.
  await user.openList('所属分类')
  await user.pressKeys('ArrowDown')
  await passDepartment()
  await leave()
  await user.settle(() => {})
  expect(await readCategory()).toBe(category)
  await user.press('button', '取消')
})

// The mouse passes the department in the first opening. In the second, one ArrowDown must count
// from the customer and reach the supplier, not the option after the department.
test('Tab leaves a list for the next field, whatever the mouse has passed in it before', async () => {
  await user.press('button', '新增辅助账')
  await user.openList('所属分类')
  await page.hover('::-p-aria([role="option"][name="部门"])')
  await user.pressKeys('Tab')
  await user.openList('所属分类')
  await user.pressKeys('ArrowDown', 'Tab')
  await expect
    .poll(() => page.$eval('[role="dialog"] [role="combobox"]', (list) => list.textContent))
    .toBe('供应商')
  await user.press('button', '取消')
})

// Each row gives the page, the request to hold back, the edit button, a text of the company's
// ledger and one of the charity's.
test.each([
  ['会计科目设置', 'subject:list', '编辑科目', '损益类', '收入类'],
  ['辅助账设置', 'auxiliary:list', '编辑', '第二客户', '受助人'],
] as const)(
  '%s shows one ledger only, however late an answer comes',
  async (title, request, edit, own, foreign) => {
    await user.openFeature('账套设置', title)
    await user.see(own)
    // The answer is held until the returned function is called. It is let go after the company is
    // shown again, and must not replace what is there.
    const answerLoad = application.hold(request)
    await user.chooseLedger(CHARITY)
    await user.chooseLedger(COMPANY)
    await user.see(own)
    await user.settle(answerLoad)
    expect(await user.readPage()).toContain(own)

    // This time the reload after a save is held. The dialog closes without waiting for it, so the
    // ledger can be changed meanwhile; neither the old rows nor the success message may then
    // appear.
    const answerReload = application.hold(request)
    await user.press('button', edit)
    await user.press('button', '保存')
    await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
    await user.chooseLedger(CHARITY)
    await user.see(foreign)
    await user.settle(answerReload)
    expect(await user.readPage()).toContain(foreign)
    expect(await user.readPage()).not.toContain('修改成功')
    // The next row of the table starts from the company's ledger again.
    await user.chooseLedger(COMPANY)
  },
)

/** An open list covers the page: the press only closes it. */
async function pressTitle() {
  // Clicks at a point, the heading's top left corner, so the press lands on whatever covers the
  // page there.
  const { x, y } = (await (await page.$('[role="dialog"] h2'))!.boundingBox())!
  await page.mouse.click(x, y)
}

/** Fills the field at the focus and the next one, and saves. */
async function typeFields(code: string, name: string) {
  await page.keyboard.type(code)
  await user.pressKeys('Tab')
  await page.keyboard.type(name)
  await user.pressKeys('Enter')
}
