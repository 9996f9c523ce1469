import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openUiPage } from '../../../../test/support/uiPage.ts'
import type {} from '../../../../test/support/voucherEntryPage.tsx'

let page: Page

beforeAll(async () => {
  page = await openUiPage('test/support/voucherEntryPage.tsx')
  await page.waitForSelector('[aria-label="voucher-row-summary"]')
})

afterAll(() => page?.browser().close())

test('vouchers are keyed in without a mouse, and no key gets lost between them', async () => {
  await type('收到货款⏎100201⏎113000⏎⏎⏎6001⏎⏎100000⏎⏎222101⏎⏎=')
  await save()
  // The next voucher is open before its date and number are known.
  await type('提现⏎1001⏎500.5⏎⏎⏎100202⏎⏎500.50')
  await save()
  expect(await readStored()).toEqual([
    ['收到货款 100201 11300000 0', '收到货款 6001 0 10000000', '收到货款 222101 0 1300000'],
    ['提现 1001 50050 0', '提现 100202 0 50050'],
  ])
  expect(await readMessage()).toBe('凭证已保存（记-0002）')
  expect(await readFocus()).toBe('voucher-row-summary 0')
})

test('Enter in the last amount makes a row, and the next key already lands in it', async () => {
  for (let row = 0; row < 4; row++) await type(`第${row}行⏎⏎⏎⏎`)
  await type('第4行')
  expect(await readFocus()).toBe('voucher-row-summary 4')
  expect(await page.$$eval('[aria-label="voucher-row-summary"]', readValues)).toEqual([
    '第0行',
    '第1行',
    '第2行',
    '第3行',
    '第4行',
  ])
})

test('the Enter that takes a composed word moves nothing', async () => {
  const keyboard = await page.createCDPSession()
  await keyboard.send('Input.imeSetComposition', { text: 'huo', selectionStart: 3, selectionEnd: 3 })
  await page.keyboard.press('Enter')
  await keyboard.send('Input.insertText', { text: '货' })
  expect(await readFocus()).toBe('voucher-row-summary 4')
})

test('a match is chosen by a slow click, too', async () => {
  await type('⏎应付')
  const match = (await page.waitForSelector('xpath/.//button[contains(., "2202")]'))!
  await match.hover()
  await page.mouse.down()
  await new Promise((resolve) => setTimeout(resolve, 200))
  await page.mouse.up()
  expect(await readFocus()).toBe('voucher-row-debit 4')
  expect((await page.$$eval('[aria-label="voucher-row-subject"]', readValues))[4]).toBe('2202 应付账款')
})

test('a dialog takes the focus and gives it back to the grid', async () => {
  await page.keyboard.down('Shift')
  await page.keyboard.press('Tab')
  await page.keyboard.up('Shift')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[role="dialog"]')
  await type('工商')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  expect(await readFocus()).toBe('voucher-row-debit 4')

  await press('现金流量分配')
  await page.waitForSelector('[data-allocation]')
  // It may hold long work: no key closes it.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Space')
  expect(await page.$eval('[data-allocation] input', (box) => box.checked)).toBe(true)
  await press('确认分配')
  expect(await readMessage()).toBe('请为已勾选分录选择现金流量项目')
  await press('取消')
  await page.waitForFunction(() => !document.querySelector('[data-allocation]'))
  expect(await readFocus()).toBe('voucher-row-debit 4')
})

test('another screen asks for a voucher: half a voucher is not lost without a question', async () => {
  const ask = () =>
    page.evaluate(() => window.voucherTrial.open({ editVoucherId: 1, editRequestKey: Date.now() }))
  await ask()
  await press('取消')
  expect((await page.$$eval('[aria-label="voucher-row-summary"]', readValues))[0]).toBe('第0行')
  await ask()
  await press('确定')
  await page.waitForFunction(() => document.querySelector('h2')?.textContent === '记账凭证（查看）')
  await press('修改')
  await page.waitForFunction(
    () => document.activeElement?.getAttribute('aria-label') === 'voucher-row-summary',
  )
})

/** Types as fast as the page takes it; ⏎ is Enter. */
async function type(keys: string) {
  for (const key of keys) {
    if (key === '⏎') await page.keyboard.press('Enter')
    else await page.keyboard.type(key)
  }
}

async function save() {
  const count = await page.evaluate(() => window.voucherTrial.books.vouchers.length)
  await page.keyboard.down('Control')
  await page.keyboard.press('s')
  await page.keyboard.up('Control')
  await page.waitForFunction((before) => window.voucherTrial.books.vouchers.length > before, {}, count)
}

async function press(text: string) {
  const button = await page.waitForSelector(`xpath/.//button[normalize-space(.)="${text}"]`, {
    visible: true,
  })
  await button!.click()
}

function readStored() {
  return page.evaluate(() =>
    [...window.voucherTrial.books.entries.values()].map((entries) =>
      entries.map((row) => [row.summary, row.subject_code, row.debit_amount, row.credit_amount].join(' ')),
    ),
  )
}

function readMessage() {
  return page.$eval('footer [role="status"]', (line) => line.textContent)
}

/** The name of the focused cell and its row. */
function readFocus() {
  return page.evaluate(() => {
    const name = document.activeElement?.getAttribute('aria-label')
    return `${name} ${[...document.querySelectorAll(`[aria-label="${name}"]`)].indexOf(document.activeElement!)}`
  })
}

function readValues(fields: Element[]): string[] {
  return fields.map((field) => (field as HTMLInputElement).value)
}
