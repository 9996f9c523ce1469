/*
 * Runs the application's page in a browser over a test database and checks the header: changing
 * the period, choosing a ledger, and what happens to open tabs and typed work meanwhile. `signIn`
 * builds the data for each test and returns the tools to act as the user. Its "elsewhere"
 * functions change the database behind the page's back, so the page learns of it only from a later
 * request. Held answers let a test act while a save is still under way.
 */
import { afterEach, expect, test } from 'vitest'
import {
  applyLedgerTemplateCommand,
  deleteLedgerCommand,
} from '../../main/commands/ledgers/ledgerCommands.ts'
import { findLedger } from '../../main/services/ledgers/ledgerCatalog.ts'
import { type ApplicationPage, openApplicationPage } from '../../test/support/applicationPage.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createPageUser } from '../../test/support/pageUser.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'

/**
 * The names as the ledger list shows them, with the suffix; the ledgers are created without it,
 * and messages name them without it too.
 */
const FIRST = '甲公司（企业）'
const SECOND = '乙公司（企业）'

type PageUser = ReturnType<typeof createPageUser>

/**
 * Kept outside the tests so that the browser is closed after a failed one too.
 */
let application: ApplicationPage

afterEach(() => application?.page.browser().close())

/** Two ledgers that begin in 2026-11; the first is current and has a voucher. There may be others. */
async function signIn(who: 'administrator' | 'clerk', otherCount = 0) {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  for (let count = 1; count <= otherCount; count++) await createTestLedger(admin, { name: `客户${count}` })
  const otherId = await createTestLedger(admin, { name: '乙公司', startPeriod: '2026-11' })
  const ledgerId = await createTestLedger(admin, { name: '甲公司', startPeriod: '2026-11' })
  await saveTestVoucher(admin, ledgerId)
  // The clerk may reach only the first ledger. The administrator's context stays in use for the
  // changes made elsewhere, whoever is signed in.
  const { actor } =
    who === 'clerk'
      ? createTestContext({
          db,
          permissions: { voucher_entry: true, bookkeeping: true },
          ledgerIds: [ledgerId],
        })
      : admin
  application = await openApplicationPage(db, actor!)
  const { page } = application
  const user = createPageUser(page)
  await user.see('月度概览')
  return {
    ...user,
    page,
    readLedger: () => findLedger(db, ledgerId),
    // Writes to the table directly, so the page goes on showing the old period until it asks
    // again.
    movePeriodElsewhere: () =>
      db.prepare("UPDATE ledgers SET current_period = '2027-01' WHERE id = ?").run(ledgerId),
    changeStandardElsewhere: () =>
      runCommand(admin, applyLedgerTemplateCommand, { ledgerId: otherId, standardType: 'npo' }),
    deleteLedgerElsewhere: () => runCommand(admin, deleteLedgerCommand, { ledgerId, riskAcknowledged: true }),
    async typePeriod(period: string) {
      // The triple click selects what the field holds, so the typed period replaces it.
      await page.click('[aria-label="选择会计期间"]', { count: 3 })
      await user.type(`${period}⏎`)
    },
    /** Types a voucher and saves it. The answer comes when the returned function is called. */
    async saveSlowly() {
      // Fills two lines that balance: 6602 with a debit of 5, then 2202 with a credit of 5. The
      // extra Enters step over fields left as they are, such as the credit of the first line.
      await user.openFeature('账务处理', '凭证录入')
      await page.waitForSelector('[aria-label="voucher-row-summary"]:focus')
      await user.type('房租⏎6602⏎5⏎⏎⏎2202⏎⏎5')
      // The hold must be in place before the command, or the answer could arrive first. The poll
      // then makes sure that the request is out before the test goes on.
      const answer = application.hold('voucher:save')
      await user.pressCommand('s')
      await expect.poll(() => application.sent).toContain('voucher:save')
      return answer
    },
    readPeriod: () => page.$eval('input[aria-label="选择会计期间"]', ({ value }) => value),
  }
}

test('a month before the start is asked about, and Enter answers no', async () => {
  const user = await signIn('administrator')
  // Read beforehand, since a refusal must bring back exactly this text as well as send no update.
  const shown = await user.readPeriod()
  await user.typePeriod('2016-11')
  await user.see('启用期间将由 2026-11 改为 2016-11，且无法撤销')
  await user.type('⏎')
  expect(await user.readPage()).not.toContain('无法撤销')
  expect(await user.readPeriod()).toBe(shown)
  expect(application.sent).not.toContain('ledger:update')

  await user.typePeriod('2026-10')
  await user.press('button', '提前启用期间')
  // Agreeing moves both the start and the current period to 2026-10, not the start alone.
  await expect.poll(user.readLedger).toMatchObject({ start_period: '2026-10', current_period: '2026-10' })
})

test('a clerk looks at another month unasked, and is told where vouchers are still entered', async () => {
  const user = await signIn('clerk')
  // One month after and one before the start: neither may raise a question, and both leave the
  // vouchers in 2026-11.
  for (const period of ['2026-12', '2026-10']) {
    await user.typePeriod(period)
    await user.see('凭证仍在 2026-11 期间录入')
    expect(await user.page.$('[role="alertdialog"]')).toBeNull()
  }
  await user.typePeriod('2026-11')
  await user.settle(() => {})
  await user.openFeature('账务处理', '结账')
  await user.press('button', '执行结账')
  await user.press('button', '确定')
  await user.see('是否立即进入')
  // The close has moved the vouchers' period on, but while the question whether to go there
  // stands, the notice must not appear beside it.
  expect(await user.readPage()).not.toContain('凭证仍在')
  await user.press('button', '取消')
  await user.press('button', '反结账')
  await user.press('button', '确定')
  await user.see('反结账完成')
})

test('the notice follows a close and a reopening, which move the period of the vouchers', async () => {
  const user = await signIn('clerk')
  await user.openFeature('账务处理', '结账')
  // The close acts on the month in view. Closing 2027-02 moves the vouchers from 2026-11 to
  // 2027-03; reopening brings them back to 2027-02, which is the month shown, so the notice goes.
  await user.typePeriod('2027-02')
  await user.see('凭证仍在 2026-11 期间录入')
  await user.press('button', '执行结账')
  await user.press('button', '确定')
  await user.see('是否立即进入')
  await user.press('button', '取消')
  await user.see('凭证仍在 2027-03 期间录入')
  await user.press('button', '反结账')
  await user.press('button', '确定')
  await user.see('反结账完成')
  expect(await user.readPage()).not.toContain('凭证仍在')
})

test('a click takes over the month just typed, and typing goes on where it led', async () => {
  const user = await signIn('administrator')
  await user.openFeature('账务处理', '凭证录入')
  await user.see('单位：甲公司')
  await user.page.click('[role="tab"][title^="首页"]')
  await user.page.click('[aria-label="选择会计期间"]', { count: 3 })
  await user.type('2026-12')
  // No Enter was pressed: leaving the field by this click is what must take over 2026-12.
  await user.page.click('[role="tab"][title^="凭证录入"]')
  await expect.poll(user.readLedger).toMatchObject({ current_period: '2026-12' })
  await user.settle(() => {})
  // Typed without clicking into the row, so it also proves that the focus came back to the voucher
  // after the period changed.
  await user.type('房租')
  expect(await user.page.$eval('input[aria-label="voucher-row-summary"]', ({ value }) => value)).toBe('房租')

  await user.page.click('[aria-label="选择会计期间"]', { count: 3 })
  await user.type('2026-11')
  // Here the click leads straight into a field of the page. The digits must land in the credit and
  // not in the period, although the change of month is still being carried out.
  await user.page.click('::-p-aria([name="voucher-row-credit"])')
  await user.type('1208')
  expect(await user.readPeriod()).toBe('2026年11月')
  expect(await user.page.$eval('input[aria-label="voucher-row-credit"]', ({ value }) => value)).toBe('1208')

  await user.typePeriod('2026-12')
  // The command must reach the voucher page after a period change too; its complaint about missing
  // entries shows that it did.
  await user.pressCommand('s')
  await user.see('至少需要两条有效分录')
})

test('a month to which keys have led in the calendar is taken by Enter alone', async () => {
  const user = await signIn('administrator')
  // ArrowDown opens the calendar on the typed month, or on the current one if nothing was typed,
  // and ArrowRight moves one month on without taking it.
  async function openCalendar(typed: string, month: string) {
    await user.page.click('[aria-label="选择会计期间"]', { count: 3 })
    await user.type(typed)
    await user.pressKeys('ArrowDown')
    await user.page.waitForSelector(`[aria-label="${month}"]:focus`)
    await user.pressKeys('ArrowRight')
  }
  const seeClosed = () => user.page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  await openCalendar('', '2026-11')
  await user.type('⇥')
  await seeClosed()
  await openCalendar('', '2026-11')
  await user.page.click('[role="tab"][title^="首页"]')
  await seeClosed()
  // Both Tab and a click elsewhere have closed the calendar on 2026-12, and neither may take that
  // month over.
  expect(await user.readPeriod()).toBe('2026年11月')

  await openCalendar('2027-02', '2027-02')
  await user.type('⏎')
  // From the typed 2027-02 ArrowRight leads to 2027-03, and Enter takes the month reached, not the
  // one typed.
  expect(await user.readPeriod()).toBe('2027年03月')
})

test('another ledger: typed work is asked about, and the request to show a voucher ends', async () => {
  const user = await signIn('administrator')
  await user.openFeature('账务处理', '凭证管理')
  // The double click asks the list to show this voucher. That request must not outlive the ledger
  // it belongs to.
  await user.page.locator('::-p-text(记-0001)').click({ count: 2 })
  await user.see('记账凭证（查看）')
  await user.press('button', '新建')
  await user.type('半张凭证')
  await user.chooseLedger(SECOND)
  await user.see('凭证录入 · 新增凭证')
  await user.settle(() => {})
  // Enter gives the answer that holds the focus first, which keeps the ledger and the half-typed
  // voucher.
  await user.type('⏎')
  expect(await user.page.$eval('input[aria-label="voucher-row-summary"]', ({ value }) => value)).toBe(
    '半张凭证',
  )

  await user.chooseLedger(SECOND)
  await user.press('button', '放弃修改并切换')
  await user.see('单位：乙公司')
  await user.settle(() => {})
  // The voucher must not be looked for in the second ledger, nor open again below on the return to
  // the first.
  expect(await user.readPage()).not.toContain('凭证不存在')
  await user.chooseLedger(FIRST)
  await user.see('单位：甲公司')
  await user.settle(() => {})
  expect(await user.readPage()).not.toContain('记账凭证（查看）')
})

// A short list is walked with the arrow, while one with 30 more ledgers is narrowed by typing.
// Both ways must lead to the same behaviour.
test.each([
  { list: 'short', otherCount: 0, find: (user: PageUser) => user.pressKeys('ArrowDown') },
  { list: 'long', otherCount: 30, find: (user: PageUser) => user.type('乙') },
])(
  'in a $list list of ledgers Tab goes to the one that the keys have found, but a press elsewhere to none',
  async ({ otherCount, find }) => {
    const user = await signIn('administrator', otherCount)
    const readChoice = () => user.page.$eval('[aria-label="选择账套"]', (list) => list.textContent)
    await user.openList('选择账套')
    await find(user)
    // Presses a spot away from the list, which closes it without taking the ledger that the keys
    // had reached.
    await user.page.mouse.click(640, 780)
    await user.settle(() => {})
    expect(await readChoice()).toBe(FIRST)
    await user.openList('选择账套')
    await find(user)
    await user.type('⇥')
    await expect.poll(readChoice).toBe(SECOND)
  },
)

test('a standard that was changed elsewhere begins the pages afresh, and tells what is lost', async () => {
  const user = await signIn('administrator')
  await user.chooseLedger(SECOND)
  await user.openFeature('账务处理', '凭证录入')
  await user.page.waitForSelector('[aria-label="voucher-row-summary"]:focus')
  await user.type('半张凭证')
  // The page still holds the old standard here; opening the next feature is what brings the change
  // to light.
  await user.changeStandardElsewhere()
  await user.openFeature('账套设置', '期初数录入')
  await user.see('未保存的内容未能保留：\n凭证录入 · 新增凭证')
  await user.press('button', '确定')
  await user.see('文物资源')
  await user.openFeature('报表输出', '税务模板')
  await user.page.click('[role="tab"][title^="凭证录入"]')
  await user.see('单位：乙公司')
  // The tab is still open, but its page has begun anew, so the lost text named in the box is
  // really gone.
  expect(await user.page.$eval('input[aria-label="voucher-row-summary"]', ({ value }) => value)).toBe('')
})

test('a ledger that was deleted elsewhere is named once, with the one that takes its place', async () => {
  const user = await signIn('administrator')
  // The page goes on with the deleted ledger until the next feature is opened.
  await user.deleteLedgerElsewhere()
  await user.openFeature('账务处理', '凭证录入')
  await user.see('账套“甲公司”已被其他操作删除，当前账套已切换为“乙公司”')
  await user.press('button', '确定')
  await user.see('单位：乙公司')
  await user.openFeature('账务处理', '凭证管理')
  await user.settle(() => {})
  // A second page opened after the switch must not announce the deletion again.
  expect(await user.page.$('[role="alertdialog"]')).toBeNull()
})

test('hidden tabs ask for nothing on a change of ledger, and catch up when they are shown', async () => {
  const user = await signIn('administrator')
  for (const title of ['凭证录入', '凭证管理']) await user.openFeature('账务处理', title)
  for (const title of ['会计科目设置', '辅助账设置', '期初数录入']) await user.openFeature('账套设置', title)
  await user.page.click('[role="tab"][title^="首页"]')
  await user.settle(() => {})
  // Emptied once the tabs have loaded, so that it records only what the change of ledger causes.
  application.sent.length = 0
  await user.chooseLedger(SECOND)
  await user.settle(() => {})
  // Sorted, because the order of the requests does not matter. Five feature tabs are open behind
  // home, and a request from one of them would lengthen this list.
  expect(application.sent.toSorted()).toEqual(['ledger:list', 'ledger:yearOverview', 'settings:preferences'])
  await user.page.click('[role="tab"][title^="期初数录入"]')
  // The opening balances are fetched only now, when their tab comes to the front.
  await user.see('库存现金')
})

test('the end of a save leaves the user where he has gone on to', async () => {
  const user = await signIn('administrator')
  const answer = await user.saveSlowly()
  await user.page.click('[aria-label="选择会计期间"]', { count: 3 })
  await user.type('2026')
  // The answer arrives between the year and the month. If the end of the save drew the focus back
  // to the voucher, the 12 would land there and the period would not become 2026-12. The voucher
  // is number 0002 because `signIn` has saved one already.
  answer()
  await user.see('凭证已保存（记-0002）')
  await user.type('12⏎')
  expect(await user.readPeriod()).toBe('2026年12月')
})

test('a save that is refused after its ledger was left is told in a box', async () => {
  const user = await signIn('administrator')
  // The database moves to 2027-01 while the page still shows 2026-11, so the voucher is sent for a
  // period that no longer fits and is refused.
  user.movePeriodElsewhere()
  const answer = await user.saveSlowly()
  await user.chooseLedger(SECOND)
  await user.see('单位：乙公司')
  answer()
  // The box names the first ledger, since the second one is in front by the time the refusal
  // arrives.
  await user.see('甲公司 的凭证保存未完成：')
})
