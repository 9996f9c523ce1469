/*
 * Works through the desktop program by keyboard, from signing in to reversing a posting, and
 * checks the books with the command line. Both use the same data folder: run prepares the
 * password, the ledger and a bank subject before the window opens, and reads the vouchers at the
 * end. In between, the helpers move the focus, press Enter and wait for a message or a focused
 * cell, since keys go wherever the focus is.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { VoucherEntryRow, VoucherSummaryRow } from '../../shared/contracts/requests/voucher.ts'
import { ADMIN_PASSWORD, createAppData, startDesktop } from '../support/desktop.ts'
import { createPageUser } from '../support/pageUser.ts'

test('vouchers from the first key to a posting taken back, without a mouse', async () => {
  const appData = createAppData()
  // The Swedish locale writes dates as year-month-day, so the first seven characters are the
  // current local month in the form the ledger wants.
  const period = new Date().toLocaleDateString('sv').slice(0, 7)
  run(`auth login --username admin --password ${ADMIN_PASSWORD}`)
  run(`ledger create --name 晨光商贸 --standardType enterprise --startPeriod ${period}`)
  run('subject create --ledgerId 1 --parentCode 1002 --code 100201 --name 工商银行')

  const desktop = await startDesktop(appData)
  const page = await desktop.mainPage()
  const { see, type, goTo, chooseByKeys, pressCommand } = createPageUser(page)
  await see('登录')
  await type(`admin⇥${ADMIN_PASSWORD}⏎`)
  await see('晨光商贸（企业）')

  await openFeature('凭证录入')
  await seeFocus('voucher-row-summary')
  await type('计提房租⏎6602⏎3000⏎⏎⏎2202⏎⏎3000')
  await save('凭证已保存（记-0001）')

  await type('收到货款⏎100201⏎113000⏎⏎⏎6001⏎⏎113000')
  // The new bank account matches no cash flow rule, so saving is refused until an item is assigned
  // by hand in the steps that follow.
  await save('第1行未命中现金流量匹配规则，请手工指定')
  await pressCommand('l')
  await seeFocus('cashflow-allocation-row-toggle')
  await type(' ⇥')
  await chooseByKeys('CF01')
  await press('确认分配')
  await seeFocus('voucher-row-credit')
  await save('凭证已保存（记-0002）')

  await type('提现⏎1001⏎500.5⏎⏎⏎100201⏎⏎=')
  await save('凭证已保存（记-0003）')
  await press('上一张', 'back')
  await see('记账凭证（查看）')
  await press('修改')
  await seeFocus('voucher-row-summary')
  // Enter steps through the cells: the debit becomes 600, and the equals sign on the second row's
  // credit balances it anew.
  await type('⏎⏎600⏎⏎⏎⏎⏎=')
  await save('凭证已更新（记-0003）')

  await openFeature('凭证查询')
  await goTo('摘要关键字')
  await type('房租⏎')
  // The keyword fits just the rent voucher, so its amount shows that the search has run before the
  // focus moves to the results.
  await see('3000.00')
  await goTo('查询结果')
  await type('⏎')
  await see('记账凭证（查看）')

  await openFeature('凭证管理')
  await see('当前筛选共 3 张，已勾选 0 张')
  await goTo('凭证列表')
  // Space ticks the row that has the focus. The end result shows that the first two rows are the
  // rent and the receipt.
  await page.keyboard.press('Space')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Space')
  await press('审核')
  await see('已审核 2 张凭证')
  // Nothing is ticked again between audit and posting, so the ticks have to outlast the first
  // action.
  await press('记账')
  await see('已记账 2 张凭证')
  await goTo('凭证列表')
  await page.keyboard.press('Space')
  await press('管理员紧急逆转')
  await see('已选 1 张已记账凭证')
  // The reason is typed without looking for its field, so the dialog must open with the focus
  // there; Tab leads on to the approval.
  await type('科目有误⇥负责人同意')
  await press('确认反记账')
  await see('已反记账 1 张凭证')

  const vouchers = run('voucher list --ledgerId 1') as VoucherSummaryRow[]
  const books = vouchers.map(({ id, status }) => {
    const entries = run(`voucher entries --voucherId ${id}`) as VoucherEntryRow[]
    return [
      status,
      ...entries.map((row) =>
        [row.summary, row.subject_code, row.debit_amount, row.credit_amount, row.cash_flow_code].join(' '),
      ),
    ]
  })
  // Status 0 is a voucher just saved, 1 an audited one and 2 a posted one. The reversed rent
  // voucher is thus back at 1, not at 0.
  expect(books).toEqual([
    [0, '提现 1001 60000 0 ', '提现 100201 0 60000 '],
    [2, '收到货款 100201 11300000 0 CF01', '收到货款 6001 0 11300000 '],
    [1, '计提房租 6602 300000 0 ', '计提房租 2202 0 300000 '],
  ])

  /** What a command line answers on the same books. */
  function run(command: string): unknown {
    const start = join(import.meta.dirname, '../../main/start.ts')
    // Clears NODE_OPTIONS so the test run's own options do not reach the program, and points it at
    // the desktop's data.
    const env = {
      ...process.env,
      NODE_OPTIONS: '',
      ZELKACC_E2E_APPDATA_PATH: appData,
      ZELKACC_INITIAL_ADMIN_PASSWORD: ADMIN_PASSWORD,
    }
    // The words are split at single spaces, so no value in a command may contain one.
    const words = [start, '--cli', ...command.split(' ')]
    // A command that exits with an error makes execFileSync throw, so a failed preparation stops
    // the test at once.
    return JSON.parse(execFileSync(process.execPath, words, { env, encoding: 'utf8' })).data
  }

  async function press(button: string, direction?: 'back') {
    await goTo(button, direction)
    await type('⏎')
  }

  async function openFeature(title: string) {
    await press('账务处理')
    await press(title)
  }

  async function seeFocus(name: string) {
    await page.waitForFunction((wanted) => document.activeElement?.ariaLabel === wanted, {}, name)
  }

  // Waits for the given message, which may also be a refusal, so the next keys are not sent before
  // the program has answered.
  async function save(outcome: string) {
    await pressCommand('s')
    await see(outcome)
  }
})
