/*
 * Drives the whole application in a browser over a test database. All tests share one page and one
 * database and run in order: later ones need the statements, the chosen ledger and the tabs that
 * earlier ones leave behind. `application.hold` keeps a request unsettled while the user moves on,
 * and renaming the snapshot table makes requests fail.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { generateReportCommand } from '../../../main/commands/reporting/reportingCommands.ts'
import { toPeriod } from '../../../shared/periods.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

// The list starts with this year's statements.
const JANUARY = toPeriod(new Date().getFullYear(), 1)
/**
 * The names of statements write the month with a dot: 2025-01 becomes 2025.01, and `RANGE`
 * 2025.01-2025.01.
 */
const MONTH = JANUARY.replace('-', '.')
const RANGE = `${MONTH}-${MONTH}`

const db = openTestDatabase()
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

// The foundation gets no statements, so anything shown under it must have come from the company.
// The company gets three here, and its balance sheet is made through the page by the first test.
beforeAll(async () => {
  const admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '示例基金会', standard: 'npo', startPeriod: JANUARY })
  const ledgerId = await createTestLedger(admin, { name: '示例公司', startPeriod: JANUARY })
  for (const reportType of ['cashflow_statement', 'income_statement', 'equity_statement']) {
    await runCommand(admin, generateReportCommand, {
      ledgerId,
      reportType,
      startPeriod: JANUARY,
      endPeriod: JANUARY,
    })
  }
  application = await openApplicationPage(db, admin.actor!)
  user = createPageUser(application.page)
})

// The page is still undefined when the preparation failed before opening it.
afterAll(() => application?.page.browser().close())

/**
 * Two clicks open a row, which is found by the full name in the title of its cell.
 */
const openRow = (name: string) => application.page.locator(`td[title="${name}"]`).click({ count: 2 })

test('a statement that arrives after a change of ledger is not shown under the other client', async () => {
  await user.openFeature('报表输出', '资产负债表')
  // Held so that the ledger changes while the company's statement is still being made.
  const answerGenerate = application.hold('report:generate')
  await user.press('button', '生成并保存')
  await user.chooseLedger('示例基金会（民非）')
  await user.settle(answerGenerate)
  expect(await user.readPage()).not.toMatch(/报表详情|已生成并保存/)

  await user.chooseLedger('示例公司（企业）')
  await user.openFeature('报表输出', '报表查询')
  const answerDetail = application.hold('report:detail')
  await openRow(`资产负债表 ${MONTH}`)
  // Now two requests are held: the detail asked for under the company and the list for the
  // foundation. The detail settles first, and neither it nor the company's rows may show.
  const answerList = application.hold('report:list')
  await user.chooseLedger('示例基金会（民非）')
  await user.settle(answerDetail)
  expect(await user.readPage()).not.toMatch(/报表详情|利润表/)

  await user.chooseLedger('示例公司（企业）')
  // Settled only after the change back, when the foundation's list is no longer the one wanted.
  await user.settle(answerList)
  await user.see(`利润表 ${RANGE}`)
})

test('a cash-flow statement opens without its prior year, and a preview that fails is told over it', async () => {
  await openRow(`现金流量表 ${RANGE}`)
  await user.see('本期金额')
  expect(await user.readPage()).not.toContain('上年同期金额')

  // Without its table the preview can't read the statement. The name is put back as soon as the
  // message shows in the dialog, as the following tests read the table.
  db.exec('ALTER TABLE report_snapshots RENAME TO kept')
  await user.press('button', '打印预览')
  await application.page.waitForSelector('[role="dialog"] .text-bad')
  db.exec('ALTER TABLE kept RENAME TO report_snapshots')
  await user.pressKeys('Escape')
  // Closing the dialog leaves the statement chosen, so its prior-year option is still offered.
  await user.see('显示上年金额')
})

test('a sub-line stands further in than the line that it belongs to', async () => {
  await openRow(`利润表 ${RANGE}`)
  await user.see('利息收入')
  const shownLabels = await application.page.$$eval('[role="dialog"] td', (cells) =>
    // biome-ignore lint/performance/useDomNodeTextContent: the stored text always has its blanks, the drawn one may not
    cells.map((cell) => cell.innerText),
  )
  await user.pressKeys('Escape')
  // The sub-line must keep the blanks in front of its label, while the line above it has none.
  expect(shownLabels).toEqual(expect.arrayContaining(['财务费用', '  利息收入']))
})

test('a deletion stops at its first failure, and what it has deleted leaves the list', async () => {
  // The order of ticking is the order of deletion, which puts the balance sheet second.
  for (const name of [`利润表 ${RANGE}`, `资产负债表 ${MONTH}`, `所有者权益变动表 ${RANGE}`]) {
    await user.press('checkbox', `勾选报表 ${name}`)
  }
  // Removed behind the page's back, so the second deletion fails: the income statement is gone by
  // then and the equity statement is never reached.
  db.exec(`DELETE FROM report_snapshots WHERE report_type = 'balance_sheet'`)
  await user.press('button', '批量删除')
  await user.press('button', '确定')
  await user.see('报表快照不存在')
  expect(await user.readPage()).not.toContain('利润表')
  const left = db.prepare('SELECT report_type FROM report_snapshots ORDER BY id').all()
  expect(left.map((row) => row.report_type)).toEqual(['cashflow_statement', 'equity_statement'])
})

test('a statement that is refused after its tab was closed says so in a box', async () => {
  await user.openFeature('报表输出', '所有者权益变动表')
  const answer = application.hold('report:generate')
  db.exec('ALTER TABLE report_snapshots RENAME TO kept')
  await user.press('button', '生成并保存')
  await user.press('button', '关闭所有者权益变动表')
  // Let go only after the tab is closed, so the failure has no screen of its own left and the box
  // has to name the ledger.
  answer()
  await user.see('示例公司 的操作未完成：')
  await user.press('button', '确定')
  // The cases below need the stored statements again.
  db.exec('ALTER TABLE kept RENAME TO report_snapshots')
  await user.press('button', '关闭报表查询')
})

// The deletion test left just these two statements. One tick leads to the single export, two to
// the batch, and each sends a different request.
test.each([
  ['导出 PDF', 'report:export', [`现金流量表 ${RANGE}`]],
  ['批量导出 PDF', 'report:batchExport', [`现金流量表 ${RANGE}`, `所有者权益变动表 ${RANGE}`]],
] as const)('the window waits for %s, also when its screen has gone', async (button, request, names) => {
  await user.openFeature('报表输出', '报表查询')
  for (const name of names) await user.press('checkbox', `勾选报表 ${name}`)
  const answer = application.hold(request)
  await user.press('button', button)
  // With the tab closed, only the hold on the window itself can still make closing wait.
  await user.press('button', '关闭报表查询')
  await application.page.evaluate(() => window.askToClose(1))
  await user.see('请等待保存完成，再关闭软件。')

  // It fails because nobody answers its dialog, and that ends the waiting too.
  answer()
  await user.see('当前没有未保存的修改。')
  // Cancelled, or the window would close and the next case would have no page.
  await application.page.locator('#close-confirmation ::-p-text(取消)').click()
  await user.press('button', '确定')
})

test('a statement ends with the month to which keys have led in the calendar', async () => {
  async function pointToNextMonth() {
    await user.pressKeys('ArrowDown')
    // The focus has to reach the calendar first, or the next key would go to the field instead.
    await application.page.waitForSelector('[role="dialog"] :focus')
    await user.pressKeys('ArrowRight')
  }
  await user.openFeature('报表输出', '利润表')
  await user.goTo('结束月份')
  await pointToNextMonth()
  // Leaving by Tab closes the calendar and must keep February.
  await user.pressKeys('Tab')
  await application.page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  await user.goTo('结束月份', 'back')
  // Starts from the February kept before and leads to March, hence the 03 in the expected name.
  await pointToNextMonth()
  await user.press('button', '生成并保存')
  await user.see(`利润表 ${MONTH}-${MONTH.replace('01', '03')}`)
})
