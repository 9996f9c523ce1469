/*
 * Keys in three vouchers, changes the last one, and reads the result back through commands on the
 * same database. The helpers share one desk, opened inside the test, and send their keys to
 * whatever has the focus. Each move to another part of the page therefore waits for the focus to
 * arrive before typing goes on; otherwise keys would land in the wrong cell.
 */
import { afterAll, expect, test } from 'vitest'
import { createSubjectCommand } from '../../main/commands/accountCommands.ts'
import { getVoucherEntriesCommand, listVouchersCommand } from '../../main/commands/voucherListCommands.ts'
import { createTestLedger, runCommand } from '../support/books.ts'
import { createTestContext } from '../support/commandContext.ts'
import { type Desk, openDesk } from '../support/desk.ts'
import { openTestDatabase } from '../support/testDatabase.ts'

let desk: Desk

// The desk is still undefined if the test fails before opening it, which the optional call allows
// for.
afterAll(() => desk?.page.browser().close())

test('a day of vouchers without a mouse', async () => {
  const context = createTestContext({ db: openTestDatabase(), isAdmin: true })
  const ledgerId = await createTestLedger(context, { startPeriod: '2026-03' })
  const bank = { ledgerId, parentCode: '1002', code: '100201', name: '工商银行' }
  await runCommand(context, createSubjectCommand, bank)
  desk = await openDesk(context.db, context.actor!)

  await goTo('凭证录入')
  await press('⏎')
  await waitForCell('voucher-row-summary')

  // Enter moves from summary to subject, debit, credit and on to the next row. After 3000, three
  // Enters pass the empty credit and the next summary and stop at its subject, where 2202 is
  // typed. The summary passed over is filled from the row above, as the entries read at the end
  // show.
  await press('计提房租⏎6602⏎3000⏎⏎⏎2202⏎⏎3000')
  await save('凭证已保存（记-0001）')

  // No rule tells to which item the money of a new bank account belongs.
  await press('收到货款⏎100201⏎113000⏎⏎⏎6001⏎⏎=')
  await save('第1行未命中现金流量匹配规则，请手工指定')
  await command('l')
  await waitForCell('cashflow-allocation-row-toggle')
  // Space unfolds the row, Tab goes on to its choice of item, and Enter opens the list.
  await press(' ⇥⏎')
  await desk.page.waitForSelector('[role="option"]')
  await press('CF01⏎')
  await waitForCell('cashflow-allocation-item-select')
  await goTo('确认分配')
  await press('⏎')
  // Confirming hands the focus back to the credit cell that was left, so the voucher can be saved
  // from there.
  await waitForCell('voucher-row-credit')
  await save('凭证已保存（记-0002）')

  // The equals sign fills in the amount that balances the voucher, here 500.5 on the credit side.
  await press('提现⏎1001⏎500.5⏎⏎⏎100201⏎⏎=')
  await save('凭证已保存（记-0003）')

  await goTo('上一张', 'back')
  await press('⏎')
  await goTo('修改')
  await press('⏎')
  await waitForCell('voucher-row-summary')
  // Two Enters keep summary and subject, and 600 replaces the debit. Five more lead to the credit
  // of the second row, where the equals sign works out 600 in place of the old 500.5.
  await press('⏎⏎600⏎⏎⏎⏎⏎=')
  await save('凭证已更新（记-0003）')

  const vouchers = await runCommand(context, listVouchersCommand, { ledgerId })
  // The list gives the newest voucher first; turning it round puts the entries in the order they
  // were keyed.
  const entries = await Promise.all(
    vouchers.toReversed().map(({ id }) => runCommand(context, getVoucherEntriesCommand, { voucherId: id })),
  )
  // Amounts are in cents, so 600 reads 60000. A row without a cash flow code ends in a space,
  // because join turns an empty value into no text.
  expect(
    entries.map((rows) =>
      rows.map((row) =>
        [row.summary, row.subject_code, row.debit_amount, row.credit_amount, row.cash_flow_code].join(' '),
      ),
    ),
  ).toEqual([
    ['计提房租 6602 300000 0 ', '计提房租 2202 0 300000 '],
    ['收到货款 100201 11300000 0 CF01', '收到货款 6001 0 11300000 '],
    ['提现 1001 60000 0 ', '提现 100201 0 60000 '],
  ])
})

/** ⏎ is Enter, ⇥ is Tab. */
async function press(keys: string): Promise<void> {
  for (const key of keys) {
    if (key === '⏎') await desk.page.keyboard.press('Enter')
    else if (key === '⇥') await desk.page.keyboard.press('Tab')
    else await desk.page.keyboard.type(key)
  }
}

async function command(key: 's' | 'l'): Promise<void> {
  await desk.page.keyboard.down('Control')
  await desk.page.keyboard.press(key)
  await desk.page.keyboard.up('Control')
}

/**
 * Waits for a status line that reads exactly as given, so it serves for a refusal as well as for a
 * success.
 */
async function save(message: string): Promise<void> {
  await command('s')
  const line = `xpath/.//*[@role="status" and normalize-space(.)="${message}"]`
  await desk.page.waitForSelector(line, { visible: true })
}

/** Moves the focus from one control to the next until it stands on the one that begins so. */
async function goTo(text: string, direction: 'on' | 'back' = 'on'): Promise<void> {
  await desk.page.waitForSelector(`xpath/.//button[contains(., "${text}")]`, { visible: true })
  if (direction === 'back') await desk.page.keyboard.down('Shift')
  // At least one Tab is pressed, even if the wanted control already has the focus. After 80 the
  // loop ends without an error, and the caller's next step is what fails.
  for (let step = 0; step < 80; step++) {
    await desk.page.keyboard.press('Tab')
    if (await desk.page.evaluate((wanted) => document.activeElement?.textContent?.includes(wanted), text))
      break
  }
  await desk.page.keyboard.up('Shift')
}

async function waitForCell(name: string): Promise<void> {
  const hasFocus = (wanted: string) => document.activeElement?.getAttribute('aria-label') === wanted
  await desk.page.waitForFunction(hasFocus, {}, name)
}
