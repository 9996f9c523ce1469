/*
 * Follows one posted voucher through the books of the desktop application, from the balances down
 * to the entries, the voucher, the auxiliary books and two exported PDF files. The voucher is
 * written by the main process's own modules before the application starts on the same data folder.
 * Most steps happen in a full screen dialog, where the test also checks that closing a menu or a
 * deeper book leads back one level and not out of the dialog.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import { clearRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { createTestLedger, saveTestVoucher } from '../support/books.ts'
import { createTestContext, createTestRuntime } from '../support/commandContext.ts'
import { ADMIN_PASSWORD, createAppData, signIn, startDesktop } from '../support/desktop.ts'
import { storeAuxiliaryItem } from '../support/features/storedVouchers.ts'
import { createPageUser } from '../support/pageUser.ts'
import { readPdf } from '../support/readPdf.ts'

test('from the balances to the entries, the voucher, the auxiliary books and a file', async () => {
  const appData = createAppData()
  await writeBooks(appData)
  const desktop = await startDesktop(appData)
  await signIn(desktop)
  const page = await desktop.mainPage()
  const readFullScreen = () =>
    page.evaluate(() => document.querySelector('[role="dialog"]')?.textContent ?? '')
  const seeInFullScreen = (text: string) => expect.poll(readFullScreen, { timeout: 15_000 }).toContain(text)
  const openRowMenu = (text: string) =>
    page.locator(`::-p-aria([role="gridcell"][name="${text}"])`).click({ button: 'right' })

  await desktop.press('账簿查询')
  await desktop.press('科目余额表')
  await desktop.type('从', '2026-01-01')
  await desktop.type('到', '2026-01-31')
  await desktop.press('全屏查看')
  // The text of the cells is joined without gaps. This reads 0.00 and 0.00, then 1,234.56 and
  // 1,234.56, so the totals of debit and credit agree.
  await seeInFullScreen('借贷总计0.000.001,234.561,234.56')
  await openRowMenu('应收账款')
  await desktop.see('查询总账')
  // Escape must close the menu alone. The wait makes sure that it has gone before the dialog
  // beneath is checked.
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role="menu"]', { hidden: true })
  expect(await readFullScreen()).toContain('借贷总计')

  await openRowMenu('应收账款')
  await desktop.press('查询明细账')
  await seeInFullScreen('1122 应收账款 · 2026-01-01 至 2026-01-31')
  await page.keyboard.press('Escape')
  await seeInFullScreen('借贷总计')

  await openRowMenu('应收账款')
  await desktop.press('查询辅助账')
  await seeInFullScreen('项目P1')
  await openRowMenu('项目P1')
  await desktop.press('查询辅助明细账')
  await seeInFullScreen('1122 应收账款 / custom P1 项目P1 / 2026-01-01 至 2026-01-31')
  await page.mouse.click(10, 10)
  await seeInFullScreen('辅助余额表')
  await openRowMenu('项目P1')
  await desktop.press('查询辅助明细账')
  await openRowMenu('记-0001')
  await desktop.press('查询凭证')
  await desktop.see('字号：记-0001')

  // The file is headed by what was queried, whatever the filters say by now.
  await desktop.press('账簿查询')
  await page.locator('::-p-aria([role="button"][name="科目明细账"])').click()
  await desktop.type('到', '2026-12-31')
  await createPageUser(page).openList('科目')
  await page.keyboard.type('1405')
  await desktop.press('1405 库存商品')
  // The filters now say 1405 and the end of December, yet the heading must name 1122 and January.
  // The s flag lets the pattern run across line breaks between heading and rows.
  expect(await exportPdf('明细.pdf')).toMatch(
    /科目：1122 应收账款\s+2026-01-01 至 2026-01-31.*期初余额.*记-0001\s+赊销\s+1,234\.56\s+0\.00\s+借\s+1,234\.56/s,
  )

  await desktop.press('账簿查询')
  await page.locator('::-p-aria([role="button"][name="辅助明细账"])').click()
  expect(await exportPdf('辅助.pdf')).toMatch(/科目：1122 应收账款 \/ 辅助科目：P1 项目P1\s+2026-01-01/)

  async function exportPdf(name: string) {
    const file = join(appData, name)
    await desktop.press('导出 PDF')
    await desktop.type('文件名', file)
    await desktop.press('保存')
    // The file is written by another process, so the test waits for it to appear before reading
    // it.
    await expect.poll(() => existsSync(file), { timeout: 15_000 }).toBe(true)
    return readPdf(file)[0]?.text
  }
})

async function writeBooks(appData: string): Promise<void> {
  // The runtime context must be set before the database is initialized in this folder. Closing the
  // database and clearing the context at the end leaves the folder to the application, which is
  // started next. A positive amount is a debit and a negative one a credit, so 1234.56 and
  // -1234.56 balance.
  setRuntimeContext(createTestRuntime(appData))
  initializeDatabase({ initialAdminPassword: ADMIN_PASSWORD })
  const context = createTestContext({ db: getDatabase(), isAdmin: true })
  const ledgerId = await createTestLedger(context)
  storeAuxiliaryItem(context.db, ledgerId, { code: 'P1', linkedTo: ['1122'] })
  await saveTestVoucher(context, ledgerId, {
    summary: '赊销',
    status: 2,
    entries: [
      ['1122', 1234.56],
      ['6001', -1234.56],
    ],
  })
  closeDatabase()
  clearRuntimeContext()
}
