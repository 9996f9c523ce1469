/*
 * Drives the whole screen in a real browser page against a test database, so that clicks,
 * requests, stored rows and visible text are checked together. openScreen prepares one reviewed
 * invoice, opens the feature and selects the record; the tests then work through the helpers it
 * returns. Tests about timing hold a request's answer, act meanwhile and settle it afterwards,
 * while tests about failure rename a table beneath the running page. Vouchers saved before
 * openScreen get their ids in the order of saving, and the expected texts rely on that.
 */
import { expect, onTestFinished, test } from 'vitest'
import { voucherBatchActionCommand } from '../../../main/commands/vouchers/voucherBatchCommands.ts'
import type { RequestName } from '../../../shared/contracts/ipc.ts'
import { openApplicationPage } from '../../../test/support/applicationPage.ts'
import { runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { type DocumentBooks, openDocumentBooks } from '../../../test/support/features/documentBooks.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'

const PREFILL = '打开凭证预填（待复核保存）'
const ID_FIELD = '已记账凭证ID'
const SAVE_EXTRACT = '保存摘录并检查重复'

/** The screen with a reviewed invoice selected. */
async function openScreen(books: DocumentBooks) {
  // The review comes first because only a reviewed record offers the extract, prefill and link
  // steps that the tests use.
  await books.review(await books.receive('发票.pdf'))
  const application = await openApplicationPage(books.db, books.clerk.actor!)
  const { page } = application
  onTestFinished(() => page.browser().close())
  const user = createPageUser(page)
  await user.chooseLedger('甲公司（企业）')
  await user.openFeature('账务处理', '电子凭证')
  await user.press('button', '发票.pdf')
  // Selects the old text before typing, so the new text replaces it instead of being added to it.
  async function fill(name: string, text: string) {
    await user.press('textbox', name)
    await user.pressCommand('a')
    await user.type(text)
  }
  // Counts tab titles in the page text; without a match the result is an empty list, not null.
  const listDraftTabs = async () => (await user.readPage()).match(/电子凭证 #1 预填/g) ?? []
  const count = (request: RequestName) => application.sent.filter((name) => name === request).length
  return { ...application, ...user, fill, listDraftTabs, count }
}

test('a mistyped extract is not stored, each extract has one draft tab, and a link locks the record', async () => {
  const books = await openDocumentBooks()
  const { voucherId } = await saveTestVoucher(books.admin, 1, { status: 2 })
  const { page, sent, see, press, fill, openFeature, listDraftTabs } = await openScreen(books)

  await fill('金额（元）', '10.005')
  await press('button', SAVE_EXTRACT)
  await see('金额须精确到分且在安全范围内')
  // The amount fails to parse while the request is being built, so nothing reaches the books.
  expect(sent).not.toContain('electronicVoucher:parse')
  await fill('金额（元）', '-10。5')
  // This date does not exist. The amount now parses, so the request is sent and refused, and the
  // refusal comes back as the record's last message.
  await fill('来源日期', '2026-02-30')
  await press('button', SAVE_EXTRACT)
  await see('最近处理信息：结构化复核需填写来源号码、有效日期和整数分金额')

  // The refused extract changed nothing, so both rounds show the stored 123.45 and share one tab.
  for (const _ of ['opens', 'comes back']) {
    await press('button', PREFILL)
    await see('来源金额：123.45 元')
    await openFeature('账务处理', '电子凭证')
  }
  expect(await listDraftTabs()).toHaveLength(1)
  await fill('来源日期', '2026-01-31')
  await press('button', SAVE_EXTRACT)
  await see('结构化复核已保存，尚未入账')
  expect(await books.findRow(1)).toMatchObject({ source_date: '2026-01-31', amount_cents: -1050 })
  // The button was disabled while its step ran; a keyboard user must still find the focus on it.
  expect(await page.$eval(':focus', (focused) => focused.textContent)).toBe(SAVE_EXTRACT)
  await press('button', PREFILL)
  await see('来源金额：-10.50 元')
  // The saved extract differs from the first, and so its draft gets a tab of its own.
  expect(await listDraftTabs()).toHaveLength(2)

  await openFeature('账务处理', '电子凭证')
  await fill(ID_FIELD, `00${voucherId}`)
  await press('button', '关联已记账凭证')
  // The line break matters: with id 1, the tab title "电子凭证 #1 预填" contains the same words.
  await see(`凭证 #${voucherId}\n`)
  expect(await page.$$('div:has(> header > h3) :is(button, input, textarea):enabled')).toEqual([])
})

test('an action runs once, and its late answer opens nothing in another ledger', async () => {
  const { page, count, hold, see, chooseLedger, settle, readPage, listDraftTabs } = await openScreen(
    await openDocumentBooks(),
  )
  const answer = hold('electronicVoucher:convert')
  // Both clicks happen within one script run, with no pause in which the button could be shown as
  // disabled.
  await page.$eval(`::-p-text(${PREFILL})`, (button) => {
    for (const _ of ['first', 'second']) (button as HTMLElement).click()
  })
  await chooseLedger('乙公司（企业）')
  await see('暂无电子凭证')
  // The answer is released only when the other ledger's empty list is already on screen.
  await settle(answer)
  expect(count('electronicVoucher:convert')).toBe(1)
  expect(await listDraftTabs()).toEqual([])
  expect(await readPage()).toContain('请选择原件记录')
})

test('a refresh that fails leaves the records standing', async () => {
  const books = await openDocumentBooks()
  const { press, see, readPage } = await openScreen(books)
  // Makes the next read of the records fail while the page still holds the earlier ones.
  books.db.exec('ALTER TABLE electronic_voucher_records RENAME TO unreadable')
  await press('button', '刷新')
  await see('no such table')
  expect(await readPage()).toContain('发票.pdf')
})

test('an id can be found at the voucher number, and the voucher it means is named before and after the link', async () => {
  const books = await openDocumentBooks()
  // This voucher takes id 1 in the other ledger, so typing 1 below must find nothing, although the
  // id exists.
  await saveTestVoucher(books.admin, 2, { summary: '乙公司的货款', status: 2 })
  await saveTestVoucher(books.admin, 1, { date: '2026-01-05', summary: '房租', status: 2 })
  await saveTestVoucher(books.admin, 1, { date: '2026-01-06', summary: '水费' })
  await saveTestVoucher(books.admin, 1, { date: '2026-01-07', summary: '重复' })
  await runCommand(books.admin, voucherBatchActionCommand, { action: 'delete', voucherIds: [4] })
  const { page, hold, settle, see, press, fill, type, openFeature, readPage } = await openScreen(books)
  const rent = 'ID 2：2026-01-05，记-0001，房租，100.00 元'

  await openFeature('账务处理', '凭证管理')
  const number = await page.waitForSelector('td[title="凭证 ID：2"]')
  expect(await number!.evaluate((cell) => cell.textContent)).toBe('记-0001')
  await openFeature('账务处理', '电子凭证')

  for (const [typed, line] of [
    ['1', '本账套没有 ID 为 1 的凭证'],
    ['3', 'ID 3：2026-01-06，记-0002，水费，100.00 元（未审核，不能关联）'],
    ['4', 'ID 4：2026-01-07，记-0003，重复，100.00 元（已删除，不能关联）'],
    ['00', '本账套没有 ID 为 00 的凭证'],
    ['2 ', 'ID 只能由数字组成，不含空格'],
    ['0002', `${rent}\n`],
  ] as const) {
    await fill(ID_FIELD, typed)
    await see(line)
  }

  const answer = hold('voucher:list')
  // The field still reads "0002", so this makes it "00020", which is id 20. The line for voucher 2
  // must vanish while the search runs.
  await type('0')
  await see('正在查找 ID 20')
  expect(await readPage()).not.toContain('房租')
  // Now the search itself fails, which must not be reported as a missing voucher.
  books.db.exec('ALTER TABLE voucher_entries RENAME TO unreadable')
  await fill(ID_FIELD, '2')
  await settle(answer)
  await see('未能查询 ID 2')
  expect(await readPage()).not.toContain('本账套没有')

  books.db.exec('ALTER TABLE unreadable RENAME TO voucher_entries')
  // The typed id is unchanged; the records read anew are what makes the line ask again.
  await press('button', '刷新')
  await see(rent)
  await press('button', '关联已记账凭证')
  await see(`已关联凭证 ${rent}`)
  // Selecting the record again clears the typed id, so the line must now come from the stored
  // link.
  await press('button', '发票.pdf')
  await see(`已关联凭证 ${rent}`)
})

test('a draft tab gets its lost source back, and the screen notices the booking', async () => {
  const books = await openDocumentBooks()
  await saveTestVoucher(books.admin, 1)
  const screen = await openScreen(books)
  const { page, count, hold, settle, see, press, pressCommand, fill, type, openFeature, readPage } = screen
  const question = '当前新凭证尚未保存，切换后将丢失输入内容。是否继续？'
  const readSummary = () => page.$eval('input[aria-label="voucher-row-summary"]', (summary) => summary.value)
  async function askForDraft() {
    await openFeature('账务处理', '电子凭证')
    await press('button', PREFILL)
  }
  // Never saved as an extract; the last check expects it to have outlived the draft tabs and the
  // booking.
  await fill('往来名称', '丙公司')
  await press('button', PREFILL)
  await see('来源金额')

  // Leafing to another voucher takes the source out of the draft tab, and the next request has to
  // bring it back.
  await press('button', '上一张')
  await press('button', '确定')
  await see('字号：记-0001')
  await askForDraft()
  await see('来源金额')
  await see('字号：记-0002')

  await press('button', '新建')
  await type('别的业务')
  await askForDraft()
  await see(question)
  await press('button', '取消')
  expect(await readSummary()).toBe('别的业务')
  await openFeature('账务处理', '电子凭证')
  // Merely returning to the tab must not revive the draft that was declined.
  await page.click('[role="tab"][title^="电子凭证 #1 预填"]')
  await see('记账凭证')
  expect(await readPage()).not.toMatch(/来源金额|是否继续/)
  await askForDraft()
  await press('button', '确定')
  await see('来源金额')

  // The tab holds its source this time, so asking again neither raises the question nor replaces
  // what was typed.
  await fill('voucher-row-summary', '买纸⏎1122⏎5⏎⏎⏎2202⏎⏎=')
  await askForDraft()
  await see('来源金额')
  expect(await readPage()).not.toContain(question)
  expect(await readSummary()).toBe('买纸')
  await pressCommand('s')
  await see('凭证已保存')

  // The press comes before the list that tells of the booking.
  const asked = count('electronicVoucher:convert')
  // With the list held back, the screen still offers the prefill for a record that is already
  // booked.
  const answer = hold('electronicVoucher:list')
  await askForDraft()
  await settle(answer)
  await see('已关联凭证 ID 2：2026-01-05，记-0002，买纸，5.00 元')
  // The waiting step saw the link in the late list and sent no request, so no refusal was stored
  // either.
  expect(count('electronicVoucher:convert')).toBe(asked)
  expect(await books.findRow(1)).toMatchObject({ linked_voucher_id: 2, last_error: null })
  expect(
    await page.$eval('::-p-aria(往来名称[role="textbox"])', (field) => (field as HTMLInputElement).value),
  ).toBe('丙公司')
})
