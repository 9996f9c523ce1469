/*
 * Keeps the books of one client for a whole year, taking turns between the built desktop
 * application and the installed command line on the same data folder. The screen opens the ledger,
 * the command line books the months, and the screen returns for December's invoice, the year's
 * end, the reports and the backup. The balance sheet is compared with figures worked out by hand,
 * and its text is kept for the comparison with the second installation. Each desktop session is
 * ended before the command line takes over, and later steps count on the voucher numbers and
 * totals of earlier ones.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import { choosePassword, createAppData, type Desktop, signIn, startBuiltDesktop } from '../support/desktop.ts'
import { pdfOf } from '../support/features/documentBooks.ts'
import { openInstalledCli } from '../support/installedCli.ts'
import { createPageUser } from '../support/pageUser.ts'
import { readPdf } from '../support/readPdf.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

type Cli = ReturnType<typeof openInstalledCli>
/**
 * Derived from sitDown, so that the helpers follow whatever it returns.
 */
type Accountant = Awaited<ReturnType<typeof sitDown>>

/**
 * Account code, label of the input field and amount. The debits of 80,000.50 and 20,000 equal the
 * credit of 100,000.50.
 */
const OPENING = [
  ['1002', '1002 银行存款 借方金额', '80000.50'],
  ['1405', '1405 库存商品 借方金额', '20000'],
  ['4001', '4001 实收资本 贷方金额', '100000.50'],
] as const

/**
 * Summary, debit account, credit account and amount. Each month adds 10,000.25 - 3,000.10 =
 * 7,000.15 to the bank and to the profit. Twelve months make 84,001.80: with the opening 80,000.50
 * the bank reaches 164,002.30, and less the invoice of 1,234.56 the profit is 82,767.24.
 */
const EVERY_MONTH = [
  ['赊销商品', '1122', '6001', '10000.25'],
  ['收回货款', '1002', '1122', '10000.25'],
  ['支付房租', '6602', '1002', '3000.10'],
] as const

/** Worked out by hand, with December's invoice of 1,234.56: the line, the year's end, its beginning. */
const BALANCE_SHEET = [
  ['货币资金', '164,002.30', '80,000.50'],
  ['存货', '20,000.00', '20,000.00'],
  ['资产总计', '184,002.30', '100,000.50'],
  ['应付账款', '1,234.56', '0.00'],
  ['未分配利润', '82,767.24', '0.00'],
  ['总计', '184,002.30', '100,000.50'],
].map((cells) => cells.join(' '))

test("a client's year, from an empty installation to the same balance sheet on a second one", async () => {
  const [appData, folder] = [createAppData(), createTemporaryFolder()]
  const firstStart = await startBuiltDesktop(appData)
  await choosePassword(firstStart)
  const inJanuary = await sitDown(firstStart)
  await openLedger(inJanuary)
  await inJanuary.leave()

  const cli = openInstalledCli(appData)
  // The command line needs a sign-in of its own. The administrator's password was already chosen
  // on screen, in the same data folder.
  cli.signIn()
  for (let month = 1; month <= 12; month++) keepMonth(cli, `2024-${String(month).padStart(2, '0')}`)

  const inDecember = await sitDown(await startBuiltDesktop(appData))
  await bookInvoice(inDecember, folder)
  await closeYear(inDecember)
  await followPayableToItsVoucher(inDecember)
  const sheet = await generateBalanceSheet(inDecember)
  expectFigures(sheet)
  await handOutBalanceSheet(inDecember, folder)
  await checkNextOpening(inDecember)
  await backUpAndArchive(inDecember, folder)
  await inDecember.leave()

  const [archive] = cli.run<{ id: number }[]>('archive list', { ledgerId: 1 })
  expect(cli.run('archive validate', { exportId: archive!.id })).toMatchObject({ valid: true })
  // Twelve months of three vouchers are 36, the invoice makes 37, and twelve carry-forward
  // vouchers bring the total to 49.
  expect(cli.run('archive manifest', { exportId: archive!.id })).toMatchObject({
    fiscalYear: '2024',
    counts: { vouchers: 49, originalVoucherFiles: 1 },
  })

  const [backup] = cli.run<{ id: number; backup_path: string }[]>('backup list', { ledgerId: 1 })
  const readRisk = () => cli.run('ledger risk', { ledgerId: 1 })
  // The archive already counts because it was validated above. The backup exists but has not been
  // validated, and only the command below changes that.
  expect(readRisk()).toMatchObject({ validatedBackupCount: 0, validatedArchiveCount: 1 })
  cli.run('backup validate', { backupId: backup!.id })
  expect(readRisk()).toMatchObject({ missingValidatedBackup: false, missingValidatedArchive: false })

  const newAppData = createAppData()
  // The listed path lies inside the package, and the import wants the folder around it.
  importBackup(openInstalledCli(newAppData), join(backup!.backup_path, '..'))
  const onNewMachine = await sitDown(await startBuiltDesktop(newAppData))
  // The whole text is compared, not just the lines worked out by hand, so any cell that differs is
  // noticed.
  expect(await generateBalanceSheet(onNewMachine)).toBe(sheet)
  await onNewMachine.leave()
}, 600_000)

/**
 * Signs in and joins two ways of operating the application. The press, type and see of the result
 * are those of the desktop; the page user's own press and type would hide them, so they come in
 * under other names, as tick and typeKeys.
 */
async function sitDown(desktop: Desktop) {
  await signIn(desktop)
  const page = await desktop.mainPage()
  const { openFeature, press: pressAs, type: typeKeys } = createPageUser(page)
  return {
    ...desktop,
    page,
    openFeature,
    typeKeys,
    tick: (name: string) => pressAs('checkbox', name),
    async saveAs(path: string) {
      await desktop.type('文件名', path)
      await desktop.press('保存')
    },
    // Waits until the process has ended, and without an error code, so that the next step finds
    // the data folder released.
    async leave() {
      await desktop.closeWindow()
      await desktop.press('确认关闭')
      expect(await desktop.ended).toBe(0)
    },
  }
}

async function openLedger({ press, type, see, openFeature }: Accountant): Promise<void> {
  await press('新建账套')
  await type('账套名称', '晨光商贸')
  await type('启用年月 (YYYY-MM)', '2024-01')
  await press('确认创建')
  await see('晨光商贸（企业）')
  await openFeature('账套设置', '期初数录入')
  await see('期初期间：2024-01')
  // The search for the code comes first and brings up the account whose field is then filled.
  for (const [code, field, yuan] of OPENING) {
    await type('搜索科目', code)
    await type(field, yuan)
  }
  await press('保存')
  await see('期初余额保存成功')
}

/** December stays open: it is ended on screen. */
function keepMonth({ run }: Cli, period: string): void {
  type Saved = { voucherId: number }
  // Audits all the given vouchers before any of them is posted. It takes whatever carries a
  // voucherId, so the result of the carry-forward fits as well as that of a saved voucher.
  const post = (vouchers: Saved[]) => {
    const voucherIds = vouchers.map(({ voucherId }) => voucherId)
    for (const action of ['audit', 'bookkeep']) run('voucher batch', { action, voucherIds })
  }
  post(
    EVERY_MONTH.map(([summary, debited, credited, yuan]) => {
      const entries = [
        { summary, subjectCode: debited, debitAmount: yuan },
        { summary, subjectCode: credited, creditAmount: yuan },
      ]
      return run<Saved>('voucher save', { ledgerId: 1, voucherDate: `${period}-15`, entries })
    }),
  )
  // December's three vouchers are posted by now. Only the carry-forward and the closing are left
  // out, because the invoice still has to go into this month.
  if (period === '2024-12') return
  // The carry-forward reads posted vouchers and makes one itself, which must be posted too before
  // the period can be closed.
  post([run<Saved>('carry-forward execute', { ledgerId: 1, period })])
  run('period close', { ledgerId: 1, period })
}

async function bookInvoice(accountant: Accountant, folder: string): Promise<void> {
  const { press, tick, type, see, openFeature, page, typeKeys } = accountant
  const invoice = join(folder, '电子发票.pdf')
  writeFileSync(invoice, pdfOf('办公用品'))
  await openFeature('账务处理', '电子凭证')
  await type('原件绝对路径', invoice)
  await press('接收原件')
  await see('原件已接收')
  await press('电子发票.pdf')
  // The checks on the original come before the extract, and the extract before the prefilled
  // voucher, which takes its amount from there.
  await type('人工核验依据', '已在税务平台查验')
  await tick('我已实际核验原件真实性并确认上述依据，知晓这不是系统自动验真')
  await press('记录人工核验通过')
  await see('人工核验申请已处理')
  await type('来源号码', '04400')
  await type('来源日期', '2024-12-20')
  await type('金额（元）', '1234.56')
  await press('保存摘录并检查重复')
  await see('结构化复核已保存')
  await press('打开凭证预填（待复核保存）')
  await see('来源金额：1234.56 元')
  await page.locator('[aria-label="voucher-row-summary"]').click()
  // Enter moves on by one cell. From the summary it leads to the account, 6602, and to the debit,
  // 1234.56. Three more pass the credit and the next row's summary and reach its account, 2202;
  // two after that skip the debit and end in the credit.
  await typeKeys('⏎6602⏎1234.56⏎⏎⏎2202⏎⏎1234.56')
  await press('保存')
  // The command line has booked three vouchers in December, so this is the fourth.
  await see('凭证已保存（记-0004）')
  await postOnScreen(accountant, '记-0004')
}

async function postOnScreen({ press, tick, see, openFeature }: Accountant, voucher: string): Promise<void> {
  await openFeature('账务处理', '凭证管理')
  // The voucher is ticked once and stays selected for both actions. Auditing has to come before
  // posting.
  await tick(`选择凭证 ${voucher}`)
  for (const action of ['审核', '记账']) {
    await press(action)
    await see(`已${action} 1 张凭证`)
  }
  await press('关闭凭证管理')
}

async function closeYear(accountant: Accountant): Promise<void> {
  const { press, see, openFeature } = accountant
  await openFeature('账务处理', '期末损益结转')
  await press('执行结转')
  await press('确定')
  await see('损益结转完成，已生成第 1 号结转凭证')
  // The closing is refused as long as the carry-forward voucher is not posted.
  await postOnScreen(accountant, '结-0001')
  await openFeature('账务处理', '结账')
  await press('执行结账')
  await see('当前为年末结账')
  await press('确定')
  await see('是否立即进入下一会计期间（2025-01）？')
  await press('确定')
  await see('已进入 2025-01')
}

async function followPayableToItsVoucher({ press, type, see, openFeature, page }: Accountant): Promise<void> {
  // Finds a cell by its accessible name and opens its context menu with the right button.
  const openRowMenu = (text: string) =>
    page.locator(`::-p-aria([role="gridcell"][name="${text}"])`).click({ button: 'right' })
  await openFeature('账簿查询', '科目余额表')
  await type('从', '2024-01-01')
  await type('到', '2024-12-31')
  await press('查询')
  // Sales on credit of twelve times 10,000.25.
  await see('120,003.00')
  await openRowMenu('应付账款')
  await press('查询明细账')
  await openRowMenu('记-0004')
  await press('查询凭证')
  await see('字号：记-0004')
  await see('6602 管理费用')
}

/** Answers its lines as they are shown. */
async function generateBalanceSheet({ press, type, see, openFeature, page }: Accountant): Promise<string> {
  await see('晨光商贸（企业）')
  await openFeature('报表输出', '资产负债表')
  await type('报表月份', '2024-12')
  await press('生成并保存')
  await see('截至时点：2024-12-31')
  // The cells are joined with blanks, just as the expected lines are: a label followed by its two
  // figures.
  const sheet = await page.$$eval('[role="dialog"] td', (cells) => cells.map((cell) => cell.textContent))
  await press('关闭')
  return sheet.join(' ')
}

async function handOutBalanceSheet({ press, see, saveAs }: Accountant, folder: string): Promise<void> {
  const [workbook, exported, printed] = ['报表.xlsx', '报表.pdf', '打印.pdf'].map((name) =>
    join(folder, name),
  )
  await press('导出 Excel')
  await saveAs(workbook!)
  await see(`报表已导出：${workbook}`)
  // The workbook holds numbers, not formatted text, so 20000 is first written as 20,000.00 to
  // match the lines. Text cells stay as they are.
  const cells = (await new Workbook().xlsx.readFile(workbook!)).worksheets[0]!.getSheetValues().flat()
  const asShown = (cell: unknown) =>
    typeof cell === 'number' ? cell.toLocaleString('en', { minimumFractionDigits: 2 }) : cell
  expectFigures(cells.map(asShown).join(' '))

  await press('导出 PDF')
  await saveAs(exported!)
  await see(`报表已导出：${exported}`)

  await press('打印预览')
  await see('已打开报表打印预览')
  // The window behind the preview has a button of the same name.
  await press('关闭资产负债表')
  await press('导出 PDF')
  await saveAs(printed!)
  await see('打印版 PDF 已导出。')
  await press('关闭')
  // The direct export and the one from the preview are made in different ways and must show the
  // same figures.
  for (const pdf of [exported!, printed!])
    expectFigures(
      readPdf(pdf)
        .map(({ text }) => text)
        .join(' '),
    )
}

/**
 * The balances of December have to be the opening of January. The year's profit is still on 4103
 * as a credit, and the input fields show plain numbers without thousands separators.
 */
async function checkNextOpening({ type, see, openFeature, page }: Accountant): Promise<void> {
  await openFeature('账套设置', '期初数录入')
  await see('期初期间：2025-01')
  for (const [field, yuan] of [
    ['1002 银行存款 借方金额', '164002.30'],
    ['2202 应付账款 贷方金额', '1234.56'],
    ['4103 本年利润 贷方金额', '82767.24'],
  ] as const) {
    // The label starts with the four-digit code, which serves as the search word.
    await type('搜索科目', field.slice(0, 4))
    const cell = await page.waitForSelector(`input[aria-label="${field}"]`)
    expect(await cell!.evaluate((input) => input.value)).toBe(yuan)
  }
}

async function backUpAndArchive(
  { press, type, see, openFeature }: Accountant,
  folder: string,
): Promise<void> {
  await openFeature('账套设置', '账套备份')
  // Both packages go into the same folder, and the message must name that folder.
  for (const [button, done] of [
    ['创建备份', '账套备份已创建到'],
    ['创建归档', '电子档案已导出到'],
  ] as const) {
    await press(button)
    await type('文件夹', folder)
    await press(`选择“${folder}”`)
    await see(`${done}：${folder}`)
  }
}

/** The stored balance sheet comes along. It makes way for one that is worked out from the imported vouchers. */
function importBackup({ run, signIn }: Cli, packagePath: string): void {
  signIn()
  const { importedLedgerId: ledgerId } = run<{ importedLedgerId: number }>('backup import', { packagePath })
  const [invoice] = run<{ stored_path: string }[]>('evoucher list', { ledgerId })
  // The original must have been copied along with the ledger, with its content unchanged.
  expect(readFileSync(invoice!.stored_path, 'utf8')).toBe(pdfOf('办公用品'))
  const [stored] = run<{ id: number }[]>('report list', { ledgerId })
  run('report delete', { ledgerId, snapshotId: stored!.id })
}

/**
 * Any run of blanks and line breaks counts as one blank, because a PDF or a worksheet separates
 * its cells differently from the screen. The label and its two figures still have to follow each
 * other directly.
 */
function expectFigures(balanceSheet: string): void {
  for (const line of BALANCE_SHEET) expect(balanceSheet.replace(/\s+/g, ' ')).toContain(line)
}
