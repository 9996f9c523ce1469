import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAuxiliaryItemCommand } from '../../../main/commands/accountCommands.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { type Desk, openDesk } from '../../../test/support/desk.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

const COMPANY = '示例公司（企业）'
const CHARITY = '示例基金会（民非）'

let desk: Desk
let page: Page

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
  desk = await openDesk(db, admin.actor!)
  page = desk.page
})

afterAll(() => page?.browser().close())

test('a custom item is made, and a subject that is broken down by it', async () => {
  await openFeature('辅助账设置')
  await press('tab', '自定义')
  await press('button', '新增辅助账')
  await typeFields('Z1', '货车')
  await see('辅助账新增成功')

  await openFeature('会计科目设置')
  await press('button', '新增科目')
  await press('checkbox', '自定义')
  await page.focus('[placeholder="例如：112201"]')
  await typeFields('100101', '备用金')
  await see('自定义辅助项至少选择一个明细')
  await press('checkbox', '货车')
  await press('button', '保存')
  await see('科目创建成功')
  await see('备用金')
})

test('the arrow keys walk through the tree, and Enter opens the subject', async () => {
  await press('button', '全部收起')
  await page.focus('[aria-label="会计科目"]')
  await pressKeys('ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter')
  await see('编辑会计科目')
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('备用金')
  await pressKeys('Escape')
  await page.waitForFunction(() => document.activeElement?.getAttribute('aria-label') === '会计科目')
  await press('button', '全部收起')
})

test('after a deletion the keys go on at the next item', async () => {
  await openFeature('辅助账设置')
  await press('tab', '客户')
  await page.focus('[aria-label="辅助账档案"]')
  await pressKeys('ArrowDown', 'Tab', 'Tab', 'Enter')
  await press('button', '确定')
  await see('辅助账删除成功')
  await pressKeys('Enter')
  await see('修改辅助账')
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('K2')
  await pressKeys('Escape')
})

test.each([
  ['会计科目设置', 'subject:list', '编辑科目', '损益类', '收入类'],
  ['辅助账设置', 'auxiliary:list', '编辑', '第二客户', '受助人'],
] as const)(
  '%s shows one ledger only, however late an answer comes',
  async (title, request, edit, own, foreign) => {
    await openFeature(title)
    await see(own)
    const answerLoad = desk.hold(request)
    await chooseLedger(CHARITY)
    await chooseLedger(COMPANY)
    await see(own)
    await settle(answerLoad)
    expect(await readPage()).toContain(own)

    const answerReload = desk.hold(request)
    await press('button', edit)
    await press('button', '保存')
    await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
    await chooseLedger(CHARITY)
    await see(foreign)
    await settle(answerReload)
    expect(await readPage()).toContain(foreign)
    await chooseLedger(COMPANY)
  },
)

async function openFeature(title: string) {
  await press('button', '账套设置')
  await press('button', title)
}

async function chooseLedger(name: string) {
  await press('combobox', '选择账套')
  await press('option', name)
}

async function press(role: string, name: string) {
  await page.locator(`::-p-aria([role="${role}"][name="${name}"])`).click()
}

async function pressKeys(...keys: Parameters<Page['keyboard']['press']>[0][]) {
  for (const key of keys) await page.keyboard.press(key)
}

/** Fills the field at the focus and the next one, and saves. */
async function typeFields(code: string, name: string) {
  await page.keyboard.type(code)
  await pressKeys('Tab')
  await page.keyboard.type(name)
  await pressKeys('Enter')
}

function see(text: string): Promise<void> {
  return expect.poll(readPage, { timeout: 20_000 }).toContain(text)
}

function readPage(): Promise<string> {
  // biome-ignore lint/performance/useDomNodeTextContent: the pages behind the visible one don't count
  return page.evaluate(() => document.body.innerText)
}

/** Lets a late answer reach the page, and the page draw. */
async function settle(answer: () => void) {
  answer()
  await new Promise((resolve) => setTimeout(resolve, 200))
}
