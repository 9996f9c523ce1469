/*
 * Drives one page in a browser against one database, from the home page through the operation log
 * and user accounts to deleting and creating ledgers. The setup fills the database before the page
 * opens, and the tests then share that page, its signed-in administrator and the rows they change.
 * Their order matters: users and a ledger deleted in one test stay gone, and the test of rights
 * starts on the accounts page that the test before it left open.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationPage, openApplicationPage } from '../support/applicationPage.ts'
import { createTestLedger, saveTestVoucher } from '../support/books.ts'
import { createTestContext, insertTestUser } from '../support/commandContext.ts'
import { createOperationBooks } from '../support/features/operationBooks.ts'
import { createPageUser } from '../support/pageUser.ts'

const books = createOperationBooks()
let application: ApplicationPage
let page: Page
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const admin = createTestContext({ db: books.db, isAdmin: true, username: 'admin' })
  const school = await createTestLedger(admin, { name: '晨光幼儿园', startPeriod: '2024-03' })
  const shop = await createTestLedger(admin, { name: '青禾餐饮', startPeriod: '2026-03' })
  // These vouchers give the home page its count, and with the two ledgers they match the 62 rows,
  // 50 and 12, that the log is expected to show.
  for (let count = 0; count < 60; count++) await saveTestVoucher(admin, shop)
  for (const username of ['first', 'second', 'third']) {
    insertTestUser(books.db, { username, ledgerIds: [school, shop] })
  }
  application = await openApplicationPage(books.db, admin.actor!)
  page = application.page
  user = createPageUser(page)
})

afterAll(async () => {
  await page?.browser().close()
  books.remove()
})

test('the home page shows the year that was asked for last, however late another comes', async () => {
  await user.see('60 张凭证')
  const answerLate = application.hold('ledger:yearOverview')
  await user.press('button', '上一年')
  // The first request, for 2025, is still held. This second hold is released at once, so that the
  // request for 2024 is answered first and the older answer comes last.
  application.hold('ledger:yearOverview')()
  await user.press('button', '上一年')
  await page.waitForSelector('[aria-label="2024-02 月度概览"][data-status="not_started"]')
  await user.settle(answerLate)
  expect(await page.$$eval('article', ([first]) => first?.ariaLabel)).toBe('2024-01 月度概览')
})

test('the log goes on at the next row, there and back again', async () => {
  await user.openFeature('系统设置', '操作日志')
  const first = await readRowIds('第 1 页 · 本页 50 条')
  await user.press('button', '下一页')
  const second = await readRowIds('第 2 页 · 本页 12 条')
  // Joining makes new arrays, so the sort does not disturb the order under test. The next line
  // adds that no id is skipped where the pages meet.
  expect(first.concat(second)).toEqual(first.concat(second).sort((one, other) => other - one))
  expect(second[0]).toBe(first[49]! - 1)
  await user.press('button', '上一页')
  expect(await readRowIds('第 1 页 · 本页 50 条')).toEqual(first)
  await user.press('button', '下一页')
  expect(await readRowIds('第 2 页 · 本页 12 条')).toEqual(second)

  application.refuse('auditLog:export', '不允许导出')
  await user.press('button', '导出当前页 CSV')
  await user.see('不允许导出')

  await page.locator('::-p-aria(操作人 ID)').fill('abc')
  await page.keyboard.press('Enter')
  await user.see('账套和操作人 ID 必须是正整数')

  await page.locator('::-p-aria(开始时间（时:分）)').fill('08:00')
  await user.goTo('开始时间', 'back')
  await user.type('2')
  // A digit typed into the date and taken back must not clear the time next to it. Tab moves on to
  // the time, which is why the value is read through the focus.
  await user.pressKeys('Backspace', 'Tab')
  await user.settle(() => {})
  expect(await page.$eval(':focus', (time) => (time as HTMLInputElement).value)).toBe('08:00')
})

test('a double click deletes one user, and a ledger deleted meanwhile is in nobody’s way', async () => {
  await user.openFeature('系统设置', '账号管理')
  // The second click may land when the list is already changing. It must not reach another user:
  // the query at the end still finds the other two.
  await page.locator('[data-user-id="2"] ::-p-text(删除)').click({ count: 2 })
  await user.see('用户删除成功')
  // This tick stays unsaved while the ledger is deleted. Saving it at the end must still work,
  // although the user had been granted the ledger that is gone by then.
  await page.locator('[data-user-id="3"] ::-p-text(审核)').click()

  await user.press('button', '删除当期账套')
  await user.see('您正在尝试删除账套 青禾餐饮。')
  const code = await page.$eval('[role="dialog"] .font-mono', (element) => element.textContent)
  await page.locator('::-p-aria(验证码)').fill(`${code} `)
  await page.locator('[role="dialog"] [type="checkbox"]').click()
  expect(await page.$eval('::-p-aria(确认删除)', (button) => (button as HTMLButtonElement).disabled)).toBe(
    true,
  )
  await page.locator('::-p-aria(验证码)').fill(code!)
  application.refuse('ledger:delete', '不允许删除')
  await user.press('button', '确认删除')
  await user.press('button', '确定')
  await user.see('不允许删除')
  await user.press('button', '确定')
  await user.press('button', '确认删除')
  await user.see('确实要删除【青禾餐饮】吗？')
  await user.press('button', '确定')
  await user.see('晨光幼儿园（企业）')

  await page.locator('[data-user-id="3"] ::-p-text(保存权限)').click()
  await user.see('权限已更新')
  const users = books.db.prepare('SELECT username, permissions FROM users ORDER BY id').all()
  expect(users).toMatchObject([
    { username: 'admin' },
    { username: 'second', permissions: expect.stringContaining('"audit":true') },
    { username: 'third' },
  ])
})

test('a tick is stored alone, over what others have changed since the page was read', async () => {
  const readRights = () => {
    const { permissions } = books.db.prepare('SELECT permissions FROM users WHERE id = 3').get()!
    const grants = books.db.prepare('SELECT ledger_id FROM user_ledger_permissions WHERE user_id = 3').all()
    return [JSON.parse(permissions as string), grants.length]
  }
  // The open page still knows the audit right and the ledger grant that are removed here. Saving
  // one new tick must add system settings to bookkeeping and bring neither of the old values back.
  books.db.exec(`UPDATE users SET permissions = '{"bookkeeping":true}' WHERE id = 3;
    DELETE FROM user_ledger_permissions WHERE user_id = 3`)
  await page.locator('[data-user-id="3"] ::-p-text(系统设置)').click()
  await page.locator('[data-user-id="3"] ::-p-text(保存权限)').click()
  await expect.poll(readRights).toEqual([{ bookkeeping: true, system_settings: true }, 0])

  await user.press('button', '首页')
  books.db.exec(`UPDATE users SET permissions = '{}' WHERE id = 3`)
  await user.openFeature('系统设置', '账号管理')
  const countTicks = () => page.$$eval('[data-user-id="3"] :checked', (boxes) => boxes.length)
  await expect.poll(countTicks).toBe(0)
})

test('the eye of a password leaves the cursor in it', async () => {
  await user.openFeature('系统设置', '账号管理')
  const password = await page.waitForSelector('::-p-aria([role="textbox"][name="密码"])')
  await user.press('button', '显示密码')
  await user.type('13')
  // The cursor now stands between 1 and 3. Typing 2 after the button gives 123 if the position
  // survived; a jump to the start would give 213, one to the end 132.
  await user.pressKeys('ArrowLeft')
  await user.press('button', '隐藏密码')
  await user.type('2')
  expect(await password!.evaluate((input) => (input as HTMLInputElement).value)).toBe('123')
  await user.pressKeys('Backspace', 'Backspace', 'Delete')
})

test('no ledger is made from a name that is still being composed or a half typed month', async () => {
  await user.press('button', '新建账套')
  await page.locator('::-p-aria(账套名称)').click()
  const inputMethod = await page.createCDPSession()
  // The text is still being composed, so the Enter that follows belongs to the input method and
  // must not submit the dialog. The finished name then replaces the composed letters.
  await inputMethod.send('Input.imeSetComposition', { text: 'yuan', selectionStart: 4, selectionEnd: 4 })
  await user.type('⏎')
  await inputMethod.send('Input.insertText', { text: '远山物流' })
  await user.type('⇥2025-')
  await user.press('button', '确认创建')
  await user.see('起始会计期间格式应为 YYYY-MM')
  await user.press('button', '确定')
  await page.locator('[role="dialog"] [aria-invalid]').click()
  await user.type('202504')
  application.refuse('ledger:create', '不允许新建')
  await user.press('button', '确认创建')
  await user.see('不允许新建')
  await user.press('button', '确定')
  await user.press('button', '确认创建')
  await user.see('远山物流（企业）')
  const started = books.db.prepare('SELECT start_period FROM ledgers WHERE name = ?').all('远山物流')
  expect(started).toEqual([{ start_period: '2025-04' }])
})

/**
 * Waits for the line of the wanted page first, so that ids are not read from the rows shown
 * before. A cell text that ends in #62 gives 62.
 */
async function readRowIds(pageLine: string): Promise<number[]> {
  await user.see(pageLine)
  const texts = await page.$$eval('tbody tr td:first-child', (cells) => cells.map((cell) => cell.textContent))
  return texts.map((text) => Number(text.split('#')[1]))
}
