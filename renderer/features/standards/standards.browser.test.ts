/*
 * Drives the page for accounting standards in a browser, over a test database that is filled
 * directly. All tests share one page, one user and one database, set up once, so they must run in
 * this order: each begins where the one before has stopped, with its kept drafts, its stored
 * template and the ledger's current standard.
 */
import type { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSubjectCommand } from '../../../main/commands/accounts/accountCommands.ts'
import { saveCustomTopLevelSubjectTemplate } from '../../../main/services/templates/topLevelTemplate.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

/**
 * As the ledger list shows it: the name, then the short form of the standard, which changes when
 * another one is applied.
 */
const COMPANY = '示例公司（企业）'
const CHARITY = '示例基金会（民非）'

let db: DatabaseSync
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '示例基金会', standard: 'npo' })
  const ledgerId = await createTestLedger(admin, { name: '示例公司' })
  // This subject and the carry-forward rule it brings are the 1 subject and 1 rule that the switch
  // of standards later warns about.
  const rent = { ledgerId, parentCode: '6602', code: '660201', name: '房租' }
  await runCommand(admin, createSubjectCommand, rent)
  storeTemplate('药品')
  application = await openApplicationPage(db, admin.actor!)
  user = createPageUser(application.page)
})

// `application` is still undefined if the setup has failed.
afterAll(() => application?.page.browser().close())

test('nothing is saved over a stored template before it has been read', async () => {
  // Keeps the answer back until `settle`, so the dialog can be seen before its template arrives.
  const answer = application.hold('settings:subjectTemplate')
  await user.openFeature('系统设置', '会计准则设置')
  await user.see('系统科目总数\n156')
  await user.press('button', '模板维护')
  await user.see('模板尚未加载')
  const enabled = await application.page.$$eval('[role="dialog"] button:enabled', (buttons) =>
    buttons.map((button) => button.textContent),
  )
  // Only the two ways to close work; saving or importing now could overwrite a template nobody has
  // seen.
  expect(enabled).toEqual(['关闭', '关闭'])
  await user.settle(answer)
  await user.see('当前条目数：1')
})

test('the cursor stays in a code that moves its row, and a closed editor keeps the row', async () => {
  await user.press('button', '新增科目')
  // Typed without a click, as the new row has taken the cursor. Each digit may sort the row
  // elsewhere, and the full value shows that the focus went along.
  await application.page.keyboard.type('1412')
  expect(await application.page.$eval(':focus', (field) => (field as HTMLInputElement).value)).toBe('1412')
  expect(await user.readPage()).not.toContain('待新增科目')
  // Turns 1412 into 1419, then closes the dialog without saving.
  await user.pressKeys('Backspace', '9', 'Escape')
  await application.page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  await user.press('button', '模板维护')
  await user.see('1419 未命名科目')
  await user.pressKeys('Escape')
})

test('Tab and a press elsewhere take what the arrow keys have found in a cell, Escape drops it', async () => {
  const { page } = application
  // The row has no code yet, so its cells are labelled 新科目.
  const list = '[aria-label="新科目 类别"]'
  const readChoice = () => page.$eval(list, (element) => (element as HTMLSelectElement).value)
  await user.press('button', '模板维护')
  await user.press('button', '新增科目')
  await page.focus(list)
  // The first arrow key opens the list, the second goes one option on, and Tab takes it.
  await user.pressKeys('ArrowDown', 'ArrowDown', 'Tab')
  await expect.poll(readChoice).toBe('liability')
  await user.pressKeys('ArrowDown', 'ArrowDown')
  // The press moves the focus out of the list, which takes the option found.
  await page.click('[role="dialog"] h2')
  await expect.poll(readChoice).toBe('common')
  await page.focus(list)
  await user.pressKeys('ArrowDown', 'ArrowDown', 'Escape')
  // Polling would pass at once on a value that isn't meant to change, so the page is left to
  // settle before it is read.
  await user.settle(() => {})
  expect(await readChoice()).toBe('common')
  // The first Escape closed just the list; this one closes the dialog.
  await user.pressKeys('Escape')
})

test('an editor opens on the template that others have stored since the page was read', async () => {
  // Stored behind the page's back, as if by another user.
  storeTemplate('药品', '耗材')
  await user.press('button', '模板维护')
  await user.see('当前条目数：2')
  // The draft with 1419 gives way to the newer template.
  expect(await user.readPage()).not.toContain('1419')
  await user.pressKeys('Escape')
})

test('another chart begins the ledger’s pages afresh, and what goes with the old one is told first', async () => {
  await user.openFeature('账套设置', '期初数录入')
  await user.see('存放中央银行款项')
  // Leaves an unsaved opening balance, which the switch must name before it is lost.
  await user.type('5')
  await user.openFeature('系统设置', '会计准则设置')
  await user.press('button', '应用此模板')
  await user.see('切换准则将丢失：\n期初数录入 · 2026-01')
  await user.press('button', '放弃修改并切换')
  await user.see('本账套中与准则默认不同的 1 个科目、1 条规则将一并删除')
  await user.press('button', '切换')
  await user.see('已应用民间非营利组织会计制度模板')
  await user.openFeature('账套设置', '期初数录入')
  await user.see('文物资源')
  expect(await user.readPage()).not.toContain('借贷不平')
  await user.openFeature('系统设置', '会计准则设置')
  // Back to the enterprise standard, from which the next test sets out.
  await user.press('button', '应用此模板')
  await user.press('button', '切换')
  await user.see('已应用企业会计准则')
})

test('an application is told of its own ledger, also to somebody who has gone on to another', async () => {
  const answer = application.hold('ledger:applyStandardTemplate')
  await user.press('button', '应用此模板')
  await user.press('button', '切换')
  // Moves on while the answer is still held, so the message has to name the ledger it belongs to.
  await user.chooseLedger(CHARITY)
  await user.settle(answer)
  await user.see('示例公司：已应用民间非营利组织会计制度模板，当前账套科目数：74')
  await user.press('combobox', '选择账套')
  await user.see(COMPANY.replace('企业', '民非'))
})

/**
 * Codes count up from 1412: 药品 gets 1412 and 耗材 1413.
 */
function storeTemplate(...names: string[]): void {
  const entries = names.map((name, index) => ({
    code: `${1412 + index}`,
    name,
    category: 'asset',
    balanceDirection: 1,
    enabled: true,
  }))
  saveCustomTopLevelSubjectTemplate(db, { standardType: 'enterprise', entries })
}
