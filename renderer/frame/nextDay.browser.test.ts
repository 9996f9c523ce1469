/*
 * Follows one browser page over a change of day and checks which date fields move with it. Four
 * tabs are opened on 2026-12-31, and two of them get a typed date. The page's clock then goes to
 * 2027-01-04 while another window is in front, and the dates are read again as the page and each
 * tab return. The steps share one page, so each relies on the tabs and dates left by those before
 * it.
 */
import { expect, onTestFinished, test } from 'vitest'
import { openApplicationPage } from '../../test/support/applicationPage.ts'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { storeVoucher } from '../../test/support/features/storedVouchers.ts'
import { createPageUser } from '../../test/support/pageUser.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'

test('dates that nobody has chosen are today’s when their tab or the window comes to the front', async () => {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  storeVoucher(db, await createTestLedger(admin), '2026-12-31', [
    ['1002', 100],
    ['2202', -100],
  ])
  const { page } = await openApplicationPage(db, admin.actor!)
  onTestFinished(() => page.browser().close())
  const user = createPageUser(page)
  // Only a Date made without arguments gets the set noon; given times pass through. A second call
  // extends the class already in place, which still works because the noon reaches it as an
  // argument.
  const moveClock = (day: string) =>
    page.evaluate((noon) => {
      window.Date = class extends Date {
        constructor(...time: unknown[]) {
          super(...((time.length ? time : [noon]) as [string]))
        }
      } as DateConstructor
    }, `${day}T12:00`)
  // Reads the shown tab only. The pattern wants digits followed by a slash or a date character, so
  // a field with "1002 银行存款" is left out.
  const readDates = () =>
    page.$$eval('[role="tabpanel"]:not([hidden]) :is(input, [role="combobox"])', (fields) =>
      fields
        .map((field) => (field as HTMLInputElement).value || field.textContent)
        .filter((text) => /^\d+[/年月日]/.test(text))
        .join(' '),
    )
  async function openDetails(place: string) {
    await page.locator(`${place} ::-p-text(银行存款)`).click({ button: 'right' })
    await user.press('menuitem', '查询明细账')
  }

  await moveClock('2026-12-31')
  await user.openFeature('账簿查询', '序时账')
  await user.goTo('到')
  await user.type('1230⏎')
  await user.openFeature('账簿查询', '科目余额表')
  // The way back from another book chooses no dates either.
  await user.press('button', '全屏查看')
  await openDetails('[role="dialog"]')
  await user.see('1002 银行存款 · ')
  await user.press('button', '关闭')
  await user.see('借贷总计')
  await user.press('button', '关闭')
  await user.openFeature('账务处理', '凭证查询')
  await user.goTo('从', 'back')
  await user.type('1205⏎')
  await user.openFeature('报表输出', '报表查询')
  expect(await readDates()).toBe('2026年 1月 1日 2026年 12月 31日')

  // The clock moves while the page is behind, so its coming to the front is what must renew the
  // dates.
  const otherWindow = await page.browser().newPage()
  await moveClock('2027-01-04')
  await otherWindow.close()
  await page.bringToFront()
  // The report's range runs to the end of the month, 31 January, not to the day itself.
  await expect.poll(readDates).toBe('2027年 1月 1日 2027年 1月 31日')
  // A typed start of 12/05 stays while its end moves on; a typed end of 12/30 holds its untouched
  // start too; with neither typed, both follow the new year.
  for (const [module, title, dates] of [
    ['账务处理', '凭证查询', '2026/12/05 2027/01/04'],
    ['账簿查询', '序时账', '2026/01/01 2026/12/30'],
    ['账簿查询', '科目余额表', '2027/01/01 2027/01/04'],
  ] as const) {
    await user.openFeature(module, title)
    await expect.poll(readDates).toBe(dates)
  }
  // A row still leads to the days that it was read for.
  await openDetails('[role="tabpanel"]:not([hidden])')
  await expect.poll(readDates).toBe('2026/01/01 2026/12/31')
})
