import { expect, onTestFinished, test } from 'vitest'
import { openApplicationPage } from '../../../test/support/applicationPage.ts'
import { saveTestVoucher } from '../../../test/support/books.ts'
import { type DocumentBooks, openDocumentBooks } from '../../../test/support/features/documentBooks.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'

const PREFILL = '打开凭证预填（待复核保存）'
const SAVE_EXTRACT = '保存摘录并检查重复'

/** The screen with a reviewed invoice selected. */
async function openScreen(books: DocumentBooks) {
  await books.review(await books.receive('发票.pdf'))
  const application = await openApplicationPage(books.db, books.clerk.actor!)
  const { page } = application
  onTestFinished(() => page.browser().close())
  const user = createPageUser(page)
  await user.chooseLedger('甲公司（企业）')
  await user.openFeature('账务处理', '电子凭证')
  await user.press('button', '发票.pdf')
  async function fill(name: string, text: string) {
    await user.press('textbox', name)
    await user.pressCommand('a')
    await user.type(text)
  }
  const listDraftTabs = async () => (await user.readPage()).match(/电子凭证 #1 预填/g) ?? []
  return { ...application, ...user, fill, listDraftTabs }
}

test('a mistyped extract is not stored, each extract has one draft tab, and a link locks the record', async () => {
  const books = await openDocumentBooks()
  const { voucherId } = await saveTestVoucher(books.admin, 1, { status: 2 })
  const { page, sent, see, press, fill, openFeature, listDraftTabs } = await openScreen(books)

  await fill('金额（元）', '10.005')
  await press('button', SAVE_EXTRACT)
  await see('金额须精确到分且在安全范围内')
  expect(sent).not.toContain('electronicVoucher:parse')
  await fill('金额（元）', '-10.5')
  await fill('来源日期', '2026-02-30')
  await press('button', SAVE_EXTRACT)
  await see('最近处理信息：结构化复核需填写来源号码、有效日期和整数分金额')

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
  expect(await page.$eval(':focus', (focused) => focused.textContent)).toBe(SAVE_EXTRACT)
  await press('button', PREFILL)
  await see('来源金额：-10.50 元')
  expect(await listDraftTabs()).toHaveLength(2)

  await openFeature('账务处理', '电子凭证')
  await fill('已记账凭证ID', `00${voucherId}`)
  await press('button', '关联已记账凭证')
  await see(`凭证 #${voucherId}\n`)
  expect(await page.$$('div:has(> header > h3) :is(button, input, textarea):enabled')).toEqual([])
})

test('an action runs once, and its late answer opens nothing in another ledger', async () => {
  const { page, sent, hold, see, chooseLedger, settle, readPage, listDraftTabs } = await openScreen(
    await openDocumentBooks(),
  )
  const answer = hold('electronicVoucher:convert')
  await page.$eval(`::-p-text(${PREFILL})`, (button) => {
    for (const _ of ['first', 'second']) (button as HTMLElement).click()
  })
  await chooseLedger('乙公司（企业）')
  await see('暂无电子凭证')
  await settle(answer)
  expect(sent.filter((name) => name === 'electronicVoucher:convert')).toHaveLength(1)
  expect(await listDraftTabs()).toEqual([])
  expect(await readPage()).toContain('请选择原件记录')
})
