/*
 * Drives the frame in a headless browser to check focus, input composition, the period field and
 * the questions before closing. The tests share one page and depend on their order, as each goes
 * on from the tabs, texts and dialog that the previous one left. `window.trial` lets them open
 * tabs, raise close questions and read back what the page has sent or answered.
 */
import type { ElementHandle, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type {} from '../../test/support/framePage.tsx'
import { openHeadlessPage } from '../../test/support/headlessPage.ts'
import type { TabDescriptor } from '../state/workspace/tabs.ts'

let page: Page

beforeAll(async () => {
  page = await openHeadlessPage('test/support/framePage.tsx')
  await page.waitForSelector('[name="username"]')
  await page.type('[name="username"]', 'wang')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[aria-label="凭证录入摘要"]')
})

// The page is undefined if opening it failed; the optional call then keeps that first error in
// view.
afterAll(() => page?.browser().close())

test('a page keeps what is typed, its focus and its dialog while another tab shows', async () => {
  await page.type('[aria-label="凭证录入摘要"]', '收到货款')
  await open({ id: 'voucher-list', title: '凭证管理', componentType: 'VoucherList' })
  await page.type('[aria-label="凭证管理摘要"]', '二')
  await press('凭证录入')
  // Typed without clicking the field: the text arrives only if the returning tab has given the
  // focus back to it.
  await page.keyboard.type('一')
  expect(await page.$eval('[aria-label="凭证录入摘要"]', (input) => (input as HTMLInputElement).value)).toBe(
    '收到货款一',
  )
  await press('选择科目')
  await page.type('[name="subject"]', '1002')
  await open({ id: 'voucher-list', title: '凭证管理', componentType: 'VoucherList' })
  // The dialog leaves the document while its tab is hidden and comes back with it. It is left open
  // at the end, and the next test begins by closing it.
  await page.waitForFunction(() => !document.querySelector('[name="subject"]'))
  await open({ id: 'voucher-entry', title: '凭证录入', componentType: 'VoucherEntry' })
  await page.waitForSelector('[name="subject"]')
})

test('the Enter that takes a composed word is no command, but Ctrl+S is one in the middle of it', async () => {
  await leaveDialog()
  await page.focus('[aria-label="凭证录入摘要"]')
  // The composition is simulated through a DevTools session, which can hold a word in its
  // unfinished state.
  const keyboard = await page.createCDPSession()
  await keyboard.send('Input.imeSetComposition', { text: 'huokuan', selectionStart: 7, selectionEnd: 7 })
  await page.keyboard.press('Enter')
  await keyboard.send('Input.insertText', { text: '货款' })
  await page.keyboard.press('Enter')
  await keyboard.send('Input.imeSetComposition', { text: 'yi', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.down('Control')
  await page.keyboard.press('s')
  await page.keyboard.up('Control')
  // The first Enter falls within the composition and must leave no entry. The second enters 收到货款一
  // plus 货款. Ctrl+S then saves with the uncommitted letters `yi` included.
  expect(await page.evaluate(() => window.trial.entered)).toEqual(['收到货款一货款', '保存 收到货款一货款yi'])
})

test('a half typed month moves no period', async () => {
  const month = '[aria-label="选择会计期间"]'
  await page.click(month)
  await page.keyboard.type('2026')
  await page.keyboard.press('Enter')
  await page.keyboard.type('202605')
  await page.keyboard.press('Enter')
  const sent = await page.evaluate(() =>
    window.trial.desktop.sent.filter(([request]) => request === 'ledger:update'),
  )
  // The bare year 2026 must send nothing; only 202605 yields an update, with the month written as
  // 2026-05.
  expect(sent).toEqual([['ledger:update', { id: 3, currentPeriod: '2026-05' }]])
})

test('closing the window lists the unsaved edits, leads back to them, and waits while one is saved', async () => {
  // Opens the dialog and then moves to another tab, so 前往处理 has to change tabs and find the dialog
  // again. `leaveDialog` proves it by waiting for the focus in the subject field.
  await press('选择科目')
  await open({ id: 'voucher-list', title: '凭证管理', componentType: 'VoucherList' })
  await ask(1)
  expect(await dialogText()).toContain('还有 2 项内容未保存')
  await press('前往处理')
  await leaveDialog()

  // Pressed twice on one button, Enter is one press: a second one would end the save.
  const save = await page.$('::-p-aria([role="button"][name="保存"])')
  await save!.press('Enter')
  await save!.press('Enter')
  await ask(2)
  expect(await dialogText()).toContain('正在保存')
  expect(await dialogText()).not.toContain('放弃修改并关闭')
  await press('取消关闭')
  // Ends the save that the first press began, so that the third question can offer the way on
  // again.
  await press('保存')

  await ask(3)
  await press('放弃修改并关闭')
  // Escape in the discard step goes back one step, to the list of edits, and does not dismiss the
  // question.
  await page.keyboard.press('Escape')
  expect(await dialogText()).toContain('还有 2 项内容未保存')
  await press('放弃修改并关闭')
  await press('确认放弃并关闭')
  // The `shown` reports are left out; what remains is one answer for each question. Going to an
  // edit counts as `cancel`, just as 取消关闭 does.
  const answers = await page.evaluate(() =>
    window.trial.desktop.answers.filter(([, action]) => action !== 'shown'),
  )
  expect(answers).toEqual([
    [1, 'cancel'],
    [2, 'cancel'],
    [3, 'confirm'],
  ])
})

test('a tab with unsaved edits closes only after a question', async () => {
  const closeTab = '[aria-label="关闭凭证管理"]'
  // The confirmation of the previous test may still be on the page and would lie over the tab bar.
  await page.waitForFunction(() => !document.querySelector('#close-confirmation'))
  await page.click(closeTab)
  await page.waitForFunction(() => document.activeElement?.closest('[role="alertdialog"]'))
  // Enter presses whatever holds the focus at first, which must be the answer that keeps the tab.
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('[role="alertdialog"]'))
  expect(await page.$(closeTab)).not.toBeNull()
  await page.click(closeTab)
  await press('放弃修改并关闭')
  await page.waitForFunction((selector) => !document.querySelector(selector), {}, closeTab)
})

async function open(tab: TabDescriptor) {
  await page.evaluate((wanted) => window.trial.open(wanted), tab)
}

/** Presses the first visible button or tab that reads so. */
async function press(text: string) {
  // Retries until a match is visible, passing over buttons of the same name in hidden panels. The
  // whole trimmed text must match, so 保存 does not find a longer label.
  const element = await page.waitForFunction(
    (wanted) =>
      [...document.querySelectorAll<HTMLElement>('button, [role="tab"]')].find(
        (button) => button.textContent?.trim() === wanted && button.checkVisibility(),
      ),
    {},
    text,
  )
  await (element as ElementHandle<HTMLElement>).click()
}

/** The dialog of the page: the focus is in its field, and Escape closes it. */
async function leaveDialog() {
  // Also serves as a check: it times out if the focus is not in the dialog's field.
  await page.waitForFunction(() => document.activeElement?.getAttribute('name') === 'subject')
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
}

/**
 * The id comes back with the answer, which is how the answers are matched to their questions.
 */
async function ask(id: number) {
  await page.evaluate((question) => window.trial.desktop.askToClose(question), id)
  await page.waitForSelector('#close-confirmation')
}

function dialogText() {
  return page.$eval('#close-confirmation', (dialog) => dialog.textContent)
}
