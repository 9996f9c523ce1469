/*
 * Drives the application's page through one story about the taxpayer number. First a save is
 * answered only after the user has moved to another ledger, then a second save follows a change of
 * period that the page didn't make itself. The steps build on each other: the second part starts
 * from the number that the first one stored.
 */
import { expect, onTestFinished, test } from 'vitest'
import { updateLedgerCommand } from '../../../../main/commands/ledgers/ledgerCommands.ts'
import { openApplicationPage } from '../../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../../test/support/books.ts'
import { createTestContext } from '../../../../test/support/commandContext.ts'
import { createPageUser } from '../../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../../test/support/testDatabase.ts'

test("a saved number stays its own ledger's, and leaves the user at the ledger and month where he is", async () => {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '甲协会', standard: 'npo' })
  const otherId = await createTestLedger(admin, { name: '乙协会', standard: 'npo' })
  const { page, hold } = await openApplicationPage(db, admin.actor!)
  onTestFinished(() => page.browser().close())
  const user = createPageUser(page)
  const readNumber = () => page.$eval('input#taxpayer-number', (field) => field.value)

  await user.openFeature('报表输出', '税务模板')
  await user.see('当前账套：乙协会')
  await page.type('#taxpayer-number', '5222')
  // The hold has to be set before the button is pressed, or the answer could come while 乙协会 is
  // still the chosen ledger.
  const answer = hold('ledger:update')
  await user.press('button', '保存纳税人识别号')
  await user.chooseLedger('甲协会（民非）')
  await user.settle(answer)
  await user.see('导出税务模板')
  expect(await user.readPage()).toContain('当前账套：甲协会')
  expect(await user.readPage()).not.toContain('纳税人识别号已保存')
  // 甲协会 has no number yet, so neither the typed nor the saved 5222 may show up in its field.
  expect(await readNumber()).toBe('')

  await user.chooseLedger('乙协会（民非）')
  await expect.poll(readNumber).toBe('5222')

  // Meanwhile a colleague has closed the month.
  await runCommand(admin, updateLedgerCommand, { id: otherId, currentPeriod: '2026-02' })
  // One more digit makes the entered number differ from the saved 5222, which the hook reports as
  // isChanged.
  await page.type('#taxpayer-number', '3')
  await user.press('button', '保存纳税人识别号')
  await user.see('纳税人识别号已保存')
  // The database now says 2026-02, but saving a number must not move the month that the user is
  // working in.
  expect(await page.$eval('input[aria-label="选择会计期间"]', ({ value }) => value)).toBe('2026年01月')
})
