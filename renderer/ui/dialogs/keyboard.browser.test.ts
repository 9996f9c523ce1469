/*
 * Runs the application in a real browser and checks where clicks, keys and focus end up around
 * buttons, dialogs and forms. All tests share one page and one database, and they build on each
 * other in order. The company created in the first test causes the name clash in the third, and
 * the voucher saved in the fourth is what the last one searches for.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

let application: ApplicationPage
let page: Page
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const admin = createTestContext({ db: openTestDatabase(), isAdmin: true })
  await createTestLedger(admin, { name: '示例公司' })
  application = await openApplicationPage(admin.db, admin.actor!)
  page = application.page
  user = createPageUser(page)
  await page.waitForSelector('::-p-text(月度概览)')
  await user.openFeature('账务处理', '凭证录入')
})

// The page is unset if the setup failed before opening it.
afterAll(() => page?.browser().close())

test('the second click of a double click does nothing, wherever it lands', async () => {
  await user.press('button', '新建账套')
  await user.type('第二公司')
  // Only moves the pointer there: `click` presses wherever the pointer stands.
  await (await page.waitForSelector('::-p-text(确认创建)'))!.hover()
  await click(1)
  await user.see('单位：第二公司')
  await page.hover('::-p-text(新建账套)')
  // The count of 2 marks it as the second half of a double click, now over the button that would
  // open the dialog again.
  await click(2)
  expect(await page.$('[role="dialog"], [role="alertdialog"]')).toBeNull()
})

test('Enter pressed twice on a button counts once, unless another control had the focus in between', async () => {
  const presses = await page.$eval('::-p-text(新建账套)', (text) => {
    const button = text.closest('button')!
    // A click made this way has `detail` 0, like one from the keyboard. `dispatchEvent` returns
    // false when the button refused the press with `preventDefault`.
    const press = () => button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
    button.focus()
    const first = press()
    // A bare blur hands the focus to nothing, so the button still remembers its last press.
    // Focusing the summary field below makes it forget.
    button.blur()
    button.focus()
    const second = press()
    document.querySelector<HTMLElement>('[aria-label="voucher-row-summary"]')!.focus()
    button.focus()
    return { first, second, afterAnotherControl: press() }
  })
  expect(presses).toEqual({ first: true, second: false, afterAnotherControl: true })
  await user.press('button', '取消')
})

test('a box keeps the keyboard when the screen below reaches for it, and hands it over when answered', async () => {
  await user.press('button', '新建账套')
  await user.type('第二公司⏎')
  await user.see('已存在同名账套')
  // Reaches for the field beneath the box. The focus must stay in the box, so the Enter that
  // follows answers it and the "x" never gets into the name.
  await page.focus('[name="new-ledger-name"]')
  await user.type('x⏎')
  expect(await page.$('[role="alertdialog"]')).toBeNull()
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('第二公司')
  await user.press('button', '取消')
})

test('no key is lost behind a dialog that has just been answered', async () => {
  await page.focus('[aria-label="voucher-row-summary"]')
  await user.type('收款⏎1002⏎100⏎⏎⏎1122⏎⏎100')
  await user.pressCommand('l')
  await user.goTo('确认分配')
  // With the opening animation over, only the two keys below follow without a wait: Enter answers
  // the dialog, and the save command must already reach the page.
  await page.waitForFunction(() => document.getAnimations().length === 0)
  await user.type('⏎')
  await user.pressCommand('s')
  await user.see('凭证已保存（记-0001）')
})

test('each Enter in a field submits its form, however fast they follow', async () => {
  await user.openFeature('账务处理', '凭证查询')
  await page.waitForSelector('[aria-label="摘要关键字"]:focus')
  await user.type('收⏎款⏎')
  await user.see('记-0001')
  // The keyword is now "收款x", which no voucher has, so the empty result proves that this Enter ran
  // a query of its own.
  await user.type('x⏎')
  await user.see('暂无数据')
})

/** One click of a row of them, as the system counts. */
async function click(clickCount: number) {
  // The page reads the count as the click's `detail`.
  await page.mouse.down({ clickCount } as never)
  await page.mouse.up({ clickCount } as never)
}
