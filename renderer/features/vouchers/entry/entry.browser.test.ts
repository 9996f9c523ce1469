/*
 * Drives the voucher entry page in a headless browser with real keys and clicks, then reads back
 * the stored vouchers, the cells, the message line and the focus. The tests share one page and its
 * books and must run in order: vouchers add up from test to test, and some tests go on in the
 * voucher that the one before left open. Others end by pressing 新建 to leave an empty one. Keys are
 * written as one string in which symbols such as ⏎ and ⇥ stand for special keys, and hold and
 * release keep a request waiting while typing goes on.
 */
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type {} from '../../../../test/support/features/voucherEntryPage.tsx'
import { openHeadlessPage } from '../../../../test/support/headlessPage.ts'

let page: Page

beforeAll(async () => {
  page = await openHeadlessPage('test/support/features/voucherEntryPage.tsx')
  await page.waitForSelector('[aria-label="voucher-row-summary"]')
})

// The page is unset if opening it failed, and the closing must not hide that failure behind its
// own.
afterAll(() => page?.browser().close())

test('vouchers are keyed in without a mouse, and no key gets lost between them', async () => {
  // Enter walks through summary, subject, debit and credit, then on to the next row, where the
  // summary is taken over. The final = fills in what is lacking: 113000 - 100000 = 13000, stored
  // as 1300000 hundredths.
  await type('收到货款⏎100201⏎113000⏎⏎⏎6001⏎⏎100000⏎⏎222101⏎⏎=')
  await save()
  // The next voucher is open before its date and number are known.
  await type('提现⏎1001⏎500.5⏎⏎⏎100202⏎⏎500.50')
  await save()
  expect(await readStored()).toEqual([
    ['收到货款 100201 11300000 0', '收到货款 6001 0 10000000', '收到货款 222101 0 1300000'],
    ['提现 1001 50050 0', '提现 100202 0 50050'],
  ])
  // The voucher now open is empty. Saving it stores nothing and leaves the message about the last
  // one standing.
  await pressSave()
  expect(await readMessage()).toBe('凭证已保存（记-0002）')
  expect(await readFocus()).toBe('voucher-row-summary 0')
})

test('who types on while a voucher is being saved types the next one', async () => {
  // Composing text with an input method needs the browser's own protocol; the composed text is
  // sent in steps through this session.
  const keyboard = await page.createCDPSession()
  // The first save gets no answer until the release below, so the whole second voucher is typed
  // and saved while the first is still under way.
  await hold('voucher:save')
  await type('还款⏎2202⏎20⏎⏎⏎1001⏎⏎=')
  await pressSave()
  // Shift+Tab goes back from the first cell to the date, where 21 is typed, and Enter returns to
  // the grid. The = gives the 1001 row a credit of 30.
  await type('⇤21⏎买纸x⌫⏎6602⏎30⇥⇥⏎1001⏎⏎=⏎')
  await keyboard.send('Input.imeSetComposition', { text: 'bei', selectionStart: 3, selectionEnd: 3 })
  await pressSave()
  await keyboard.send('Input.insertText', { text: '备注' })
  // This composition begins before the release and ends after it. Its 货 and the 款 typed next must
  // still meet in one summary.
  await keyboard.send('Input.imeSetComposition', { text: 'huo', selectionStart: 3, selectionEnd: 3 })
  await release()
  await page.waitForFunction(() => window.voucherTrial.books.vouchers.length === 3)
  await keyboard.send('Input.insertText', { text: '货' })
  await type('款⏎1122⏎')
  await page.waitForFunction(() => window.voucherTrial.books.vouchers.length === 4)
  // The first two vouchers are those of the test before.
  expect((await readStored()).slice(2)).toEqual([
    ['还款 2202 2000 0', '还款 1001 0 2000'],
    ['买纸 6602 3000 0', '买纸 1001 0 3000'],
  ])
  // The 21 typed during the first save belongs to the second voucher of this test, the fourth in
  // the books.
  expect(await page.evaluate(() => window.voucherTrial.books.vouchers[3]?.voucher_date)).toBe('2026-03-21')
  expect(await readFocus()).toBe('voucher-row-debit 0')
  expect(await readFirstRow()).toEqual(['货款', '1122 应收账款', '', ''])
})

test('a refused voucher gets no key that was meant for the next one', async () => {
  // Goes on in the voucher left open above, whose first row has 货款 and 1122 and whose focus is in
  // the debit cell. The = makes the credit of the second row 40.
  await type('40⏎⏎⏎1001⏎⏎=')
  await hold('voucher:save')
  await pressSave()
  await type('工资⏎6602⏎')
  // The save fails only now, after 工资 and 6602 were typed for a voucher that will not come. They
  // must not get into the refused one.
  await release('登录态已失效')
  await page.waitForFunction(() => document.body.textContent.includes('登录态已失效'))
  // Someone who hasn't seen the refusal yet types on. The first row shows that these keys change
  // nothing, and after the Tab the focus is at the credit cell from which the voucher was saved.
  await type('pay⏎8')
  expect(await readFirstRow()).toEqual(['货款', '1122 应收账款', '40', ''])
  await type('⇥')
  expect(await readFocus()).toBe('voucher-row-credit 1')
  // A credit of 41 against a debit of 40 is out of balance, so this time the save is refused by
  // the page's own check.
  await type('41')
  await pressSave()
  await type('pay⏎⇥')
  expect(await readMessage()).toBe('借贷不平衡，无法保存')
  expect(await readFocus()).toBe('voucher-row-credit 1')
  await press('新建')
})

test.each(['click', 'Tab'])(
  'a date is typed, left by %s, and what follows lands in the grid',
  async (way) => {
    // Three clicks select the whole date, so that the typed day replaces it. The 18 alone is
    // completed with the year and month that stood there.
    await page.click('input[id]', { count: 3 })
    await type('18')
    // Five Tabs lead from the date to the credit cell of the first row, the same cell that the
    // other way clicks.
    if (way === 'Tab') await type('⇥⇥⇥⇥⇥1208')
    else {
      await clickCell('credit', 0)
      await type('1208')
    }
    expect(await page.$eval('input[id]', (field) => field.value)).toBe('2026/03/18')
    expect(await readFirstRow()).toEqual(['', '', '', '1208'])
    await press('新建')
  },
)

// Tab and Shift+Tab both take the day that the arrows reached, while Escape keeps the typed one.
// An arrow up from March 5 would lead to February 26, and the date stays on the 5th.
test.each([
  { keys: '⏎', day: '05' },
  { keys: '→→⇥', day: '07' },
  { keys: '→→⇤', day: '07' },
  { keys: '→→⎋', day: '05' },
  { keys: '↑⇥', day: '05' },
])('the calendar opens on the 5th just typed, and $keys makes it the $day', async ({ keys, day }) => {
  await page.click('input[id]', { count: 3 })
  await type('5↓')
  await page.waitForSelector('[role="dialog"] :focus')
  await type(keys)
  expect(await page.$eval('input[id]', (field) => field.value)).toBe(`2026/03/${day}`)
  await press('新建')
})

test('a date that is being typed outlasts the arrival of the usual one', async () => {
  await page.click('input[id]', { count: 3 })
  await type('20⏎')
  // The list of vouchers is held back so that the usual date of the new voucher comes only after
  // 18 has been typed.
  await hold('voucher:list')
  await press('新建')
  await page.click('input[id]', { count: 3 })
  await type('18')
  await release()
  await type('⇥')
  expect(await page.$eval('input[id]', (field) => field.value)).toBe('2026/03/18')
  await press('新建')
})

test.each<[string, () => Promise<void>]>([
  ['Tab', () => type('⇥')],
  ['a click', () => clickCell('summary', 1)],
  ['a click after its subject', () => type('⇥⇥1001⏎').then(() => clickCell('summary', 1))],
])('the summary that a row takes from the one above is typed over, come to by %s', async (_, enter) => {
  // Fills the first row and stops in its credit cell, so that each way of entering the second row
  // starts from the same place.
  await type('收到货款⇥1122⏎5⇥')
  await enter()
  await type('支付运费')
  expect(await page.$$eval('[aria-label="voucher-row-summary"]', readValues)).toEqual([
    '收到货款',
    '支付运费',
    '',
    '',
  ])
  // Once the summary has been typed by hand, coming back to it must not select it: the x is added
  // to the four characters. Only the length is checked, as the click may put the caret anywhere.
  await type('⇥')
  await clickCell('summary', 1)
  await type('x')
  expect((await page.$$eval('[aria-label="voucher-row-summary"]', readValues))[1]).toHaveLength(5)
  await press('新建')
})

// The summary is taken over although its cell in the second row never had the focus.
test('a row whose subject is chosen first takes a summary too', async () => {
  await type('提现')
  await clickCell('subject-picker', 1)
  await page.waitForSelector('[role="dialog"] input:focus')
  await type('工商⇥⏎')
  expect((await page.$$eval('[aria-label="voucher-row-summary"]', readValues))[1]).toBe('提现')
  await press('新建')
})

// After a refused character the following keys are dropped until the cell is cleared: 100+50 stays
// 100, but after 100+ a Backspace empties the cell and 200 is taken. Leaving the cell and coming
// back ends the refusal too. A comma is judged by its grouping, so 1,234.56 passes and 12,50
// doesn't.
test.each([
  { keys: '-888', amount: '', refusal: '金额不能含“-”' },
  { keys: '100+50', amount: '100', refusal: '金额不能含“+”' },
  { keys: '100⇥⇤-50', amount: '', refusal: '金额不能含“-”' },
  { keys: '1e5', amount: '1', refusal: '金额不能含“e”' },
  { keys: '1.5.25', amount: '1.5', refusal: '金额不能含“.”' },
  { keys: '100+⌫200', amount: '200' },
  { keys: '-⌫888', amount: '888' },
  { keys: '-⇥⇤888', amount: '888' },
  { keys: '1,234.56⇥', amount: '1234.56' },
  { keys: '12,50⇥', amount: '', refusal: '金额中的逗号只能分隔千位' },
  { keys: '12,⌫.5⇥', amount: '12.5' },
  { keys: ',50', amount: '', refusal: '金额中的逗号只能分隔千位' },
  { keys: '12⇥⇤,50', amount: '', refusal: '金额中的逗号只能分隔千位' },
])('$keys in an amount cell makes "$amount"', async ({ keys, amount, refusal }) => {
  // Two Enters pass the summary and the empty subject to reach the debit, which is value 2 of the
  // first row.
  await type(`⏎⏎${keys}`)
  expect((await readFirstRow())[2]).toBe(amount)
  expect(await readMessage()).toBe(refusal ? `${refusal}，请清空此格后重新输入` : '')
  await press('新建')
})

// A refused paste over a selected amount empties the cell, and the next 7 is taken. Pasted behind
// a typed amount it leaves that amount, and the 7 is dropped: 12.34 with a 5 would have three
// decimals.
test.each([
  { keys: '888⇥⇤', pasted: '-888', amount: '', next: '7' },
  { keys: '5⇥⇤', pasted: '12.345', amount: '', next: '7' },
  { keys: '', pasted: '¥5,000.00', amount: '', next: '7' },
  { keys: '', pasted: '——', amount: '', next: '' },
  { keys: '12', pasted: '-5', amount: '12', next: '12' },
  { keys: '12.34', pasted: '5', amount: '12.34', next: '12.34' },
])('$pasted pasted after "$keys" is refused, and 7 typed then makes $next', async (amounts) => {
  await type(`⏎⏎${amounts.keys}`)
  await page.keyboard.sendCharacter(amounts.pasted)
  expect((await readFirstRow())[2]).toBe(amounts.amount)
  expect(await readMessage()).toMatch(/^金额/)
  await type('7')
  expect((await readFirstRow())[2]).toBe(amounts.next)
  await press('新建')
})

test.each(['the list', 'the dialog'])(
  'after a double click on a subject in %s its amount is typed',
  async (place) => {
    if (place === 'the list') await type('⏎')
    else {
      await clickCell('subject-picker', 0)
      await page.waitForSelector('[role="dialog"] input:focus')
    }
    await type('应付')
    // The first click already chooses the subject and closes the place of choice. The second must
    // not take the focus from the debit cell, where the 5 is to land.
    await doubleClick('xpath/.//button[contains(., "2202")]')
    await type('5')
    expect(await readFirstRow()).toEqual(['', '2202 应付账款', '5', ''])
    await press('新建')
  },
)

test('after a double click on a cash-flow item the focus stays with it', async () => {
  await type('收款⏎1001⏎5')
  await press('现金流量分配')
  await page.waitForSelector('[aria-label="cashflow-allocation-row-toggle"]:focus')
  // The select is disabled until its row is ticked, so the Space comes first.
  await page.keyboard.press('Space')
  await page.click('[aria-label="cashflow-allocation-item-select"]')
  await doubleClick('[role="option"]:last-child')
  await expect.poll(readFocus).toBe('cashflow-allocation-item-select 0')
  await press('确认分配')
  await press('新建')
})

test('Enter in the last amount makes a row, and the next key already lands in it', async () => {
  // Four Enters take each row from its summary to the next row. The grid starts with four rows, so
  // the Enter in the credit cell of the last one has to make the fifth.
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

// This test and those after it go on with the five rows typed above.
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
  // The button is held for 200 ms. The list must still be there when it is released, or the click
  // would choose nothing.
  await new Promise((resolve) => setTimeout(resolve, 200))
  await page.mouse.up()
  expect(await readFocus()).toBe('voucher-row-debit 4')
  expect((await page.$$eval('[aria-label="voucher-row-subject"]', readValues))[4]).toBe('2202 应付账款')
})

test('a dialog takes the focus and gives it back to the grid', async () => {
  await type('⇤⏎')
  await page.waitForSelector('[role="dialog"] input:focus')
  await type('工商')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  expect(await readFocus()).toBe('voucher-row-debit 4')

  await press('现金流量分配')
  await page.waitForSelector('[aria-label="cashflow-allocation-row-toggle"]:focus')
  // It may hold long work: no key closes it.
  await page.keyboard.press('Escape')
  // The Space ticks the box that had the focus, which also shows that the Escape before it left
  // the dialog open.
  await page.keyboard.press('Space')
  expect(await page.$eval('[data-allocation] input', (box) => box.checked)).toBe(true)
  // A ticked row without an item is refused, and the dialog stays open for it.
  await press('确认分配')
  expect(await readMessage()).toBe('请为已勾选分录选择现金流量项目')
  await press('取消')
  await page.waitForFunction(() => !document.querySelector('[data-allocation]'))
  expect(await readFocus()).toBe('voucher-row-debit 4')
})

test('another screen asks for a voucher: half a voucher is not lost without a question', async () => {
  // The time serves as the request key, so that each call counts as a new request although the
  // voucher is the same.
  const ask = () =>
    page.evaluate(() => window.voucherTrial.open({ editVoucherId: 1, editRequestKey: Date.now() }))
  await ask()
  // Turning the question down keeps the typed rows; the second request is accepted and opens the
  // saved voucher for viewing.
  await press('取消')
  expect((await page.$$eval('[aria-label="voucher-row-summary"]', readValues))[0]).toBe('第0行')
  await ask()
  await press('确定')
  await page.waitForFunction(() => document.querySelector('h2')?.textContent === '记账凭证（查看）')
  await press('修改')
  await page.waitForFunction(
    () => document.activeElement?.getAttribute('aria-label') === 'voucher-row-summary',
  )
  await type('更正')
  await ask()
  await page.waitForFunction(() => document.activeElement?.closest('[role="alertdialog"]'))
  // Enter presses the button that has the focus in the question, and the changed summary is then
  // stored in voucher 1.
  await type('⏎')
  await page.waitForFunction(() => window.voucherTrial.books.entries.get(1)?.[0]?.summary === '更正')
})

/**
 * Shift+Tab, written ⇤, isn't listed because it takes three steps; type hands it to goBack.
 */
const KEYS: Record<string, KeyInput> = {
  '⏎': 'Enter',
  '⇥': 'Tab',
  '⌫': 'Backspace',
  '⎋': 'Escape',
  '↑': 'ArrowUp',
  '↓': 'ArrowDown',
  '→': 'ArrowRight',
}

/** Types as fast as the page takes it. */
async function type(keys: string) {
  for (const key of keys) {
    if (key === '⇤') await goBack()
    else if (KEYS[key]) await page.keyboard.press(KEYS[key])
    else await page.keyboard.type(key)
  }
}

async function clickCell(name: string, row: number) {
  // The cells of one name are found in row order, so the row serves as index. A row that doesn't
  // exist makes the click throw.
  await (await page.$$(`[aria-label="voucher-row-${name}"]`))[row]!.click()
}

async function doubleClick(place: string) {
  await (await page.waitForSelector(place))!.click({ count: 2 })
}

async function goBack() {
  await page.keyboard.down('Shift')
  await page.keyboard.press('Tab')
  await page.keyboard.up('Shift')
}

async function pressSave() {
  await page.keyboard.down('Control')
  await page.keyboard.press('s')
  await page.keyboard.up('Control')
}

/** The books are busy: no such request is answered until it is released, or refused. */
function hold(request: string) {
  return page.evaluate((name) => {
    // The gate is kept on window because release runs in a later call into the page. There is room
    // for one: a second hold would replace the first before its release.
    const gate = Promise.withResolvers<void>()
    window.voucherTrial.books.before[name] = () => gate.promise
    Object.assign(window, { held: { ...gate, name } })
  }, request)
}

function release(refusal?: string) {
  return page.evaluate((text) => {
    const { held } = window as unknown as { held: PromiseWithResolvers<void> & { name: string } }
    if (text) held.reject(new Error(text))
    else held.resolve()
    // Later requests of this name are answered at once again.
    window.voucherTrial.books.before[held.name] = undefined
  }, refusal)
}

async function save() {
  // Counted before the keys are pressed; afterwards the new voucher might already be included, and
  // the wait would never end.
  const count = await page.evaluate(() => window.voucherTrial.books.vouchers.length)
  await pressSave()
  await page.waitForFunction((before) => window.voucherTrial.books.vouchers.length > before, {}, count)
}

async function press(text: string) {
  // The whole text has to match, so a button that merely contains the word isn't taken.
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

async function readFirstRow() {
  // The first four inputs of the grid are the summary, subject, debit and credit of row 0.
  return (await page.$$eval('[data-voucher-grid] input[aria-label^="voucher-row"]', readValues)).slice(0, 4)
}

/** The name of the focused cell and its row. */
function readFocus() {
  // Without a focused element that has a label this gives "null -1".
  return page.evaluate(() => {
    const name = document.activeElement?.getAttribute('aria-label')
    return `${name} ${[...document.querySelectorAll(`[aria-label="${name}"]`)].indexOf(document.activeElement!)}`
  })
}

/**
 * Runs inside the page, handed over as text by $$eval, so it can use nothing from outside its own
 * body.
 */
function readValues(fields: Element[]): string[] {
  return fields.map((field) => (field as HTMLInputElement).value)
}
