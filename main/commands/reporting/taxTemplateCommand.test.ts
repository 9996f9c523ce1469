/*
 * Exports the tax form through its command and checks the file, the log entry and the refusals.
 * The setup opens the books of a non-profit ledger with a taxpayer number and gives the clerk
 * access to that ledger. `request` builds a valid monthly payload that each test spoils in one or
 * two fields, and `refuse` returns code and message as one text. As the order of the checks
 * decides which refusal appears, some rows are wrong in two ways on purpose.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../../test/support/commandContext.ts'
import { openStatementBooks, type StatementTestBooks } from '../../../test/support/features/statementBooks.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { resolveTemplatePath, TAX_TEMPLATE_PATH } from '../../services/reporting/tax/taxTemplatePaths.ts'
import type { CommandContext } from '../framework/types.ts'
import { exportTaxTemplateCommand } from './taxTemplateCommand.ts'

let books: StatementTestBooks
let clerk: CommandContext
let folder: string
let output: string

beforeEach(async () => {
  books = await openStatementBooks({ standard: 'npo' })
  const { db, ledgerId } = books
  // Without a taxpayer number the export is refused, as a later test shows by blanking it.
  db.exec(`UPDATE ledgers SET taxpayer_identification_number = '5111'`)
  clerk = createTestContext({
    db,
    ledgerIds: [ledgerId],
    runtime: createTestRuntime(createTemporaryFolder()),
  })
  folder = createTemporaryFolder()
  // The folder `new` does not exist yet, so a successful export has to create it. The capital
  // extension shows that `.xlsx` is matched without regard to case.
  output = join(folder, 'new', 'a.XLSX')
})

const request = (fields?: object) => ({
  ledgerId: 1,
  declarationType: 'monthly',
  year: 2026,
  month: 3,
  output,
  ...fields,
})
/**
 * The default context is evaluated at each call, so it is the clerk created for the running test.
 */
const refuse = (fields?: object, context = clerk) =>
  books.refuse(exportTaxTemplateCommand, request(fields), context)

function writeEarlierFile() {
  mkdirSync(dirname(output))
  writeFileSync(output, 'earlier')
}

test('a clerk without any permission exports by flags, and the log tells of it', async () => {
  // Names with hyphens, numbers as text and blanks around the type are all accepted. Quarter 1 of
  // 2026 must give 2026-01-01 to 2026-03-31.
  const flags = {
    'ledger-id': '1',
    'declaration-type': ' quarterly ',
    year: '2026',
    quarter: '1',
    'output-path': output,
  }
  const told = {
    declarationType: 'quarterly',
    startDate: '2026-01-01',
    endDate: '2026-03-31',
    templateVersion: 'npo-tax-template-v1',
  }
  expect((await exportTaxTemplateCommand(clerk, flags)).data).toEqual({
    ...told,
    ledgerId: 1,
    filePath: output,
  })
  // The finished form is the sole file in the folder, so no temporary one is left behind.
  expect(readdirSync(dirname(output))).toEqual(['a.XLSX'])
  expect(books.readLogs('reporting')).toEqual([
    { event: `export_tax_template tax_template ${output}`, details: { ...told, outputPath: output } },
  ])
  // The export stores no report snapshot.
  expect(books.db.prepare('SELECT id FROM report_snapshots').all()).toEqual([])
})

// An empty `output` is not passed over in favour of `outputPath`. 1899 passes as a positive
// integer and is refused later as a year. An empty month counts as missing, which a monthly
// declaration does not allow. In the last row the extension is wrong too, but the access check
// comes first.
test.each([
  [{ output: '', outputPath: 'a.xlsx' }, 'VALIDATION_ERROR 税务模板输出路径不能为空'],
  [{ declarationType: 'Monthly' }, 'VALIDATION_ERROR 申报类型必须是 monthly、quarterly 或 annual'],
  [{ year: null }, 'VALIDATION_ERROR 申报年度不能为空'],
  [{ year: 1899 }, 'VALIDATION_ERROR 申报年度不合法'],
  [{ month: '' }, 'VALIDATION_ERROR 月报需要指定 1-12 的月份'],
  [{ output: 'a.xls' }, 'VALIDATION_ERROR 税务模板输出路径必须是 .xlsx 文件'],
  [{ ledgerId: 2, output: 'a.xls' }, 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'],
])('%j is refused and leaves nothing', async (fields, refusal) => {
  expect(await refuse(fields)).toBe(refusal)
  // Not even the subfolder `new` has been created.
  expect(readdirSync(folder)).toEqual([])
})

test('only a non-profit ledger with a taxpayer number can declare', async () => {
  const ledgerId = await createTestLedger(books.admin)
  // The year is wrong as well, yet the kind of ledger is what gets reported.
  expect(await refuse({ ledgerId, year: 1 }, books.admin)).toBe(
    'VALIDATION_ERROR 税务模板仅支持民间非营利组织账套',
  )
  // Asked as admin, since the clerk would be denied before the missing ledger is noticed.
  expect(await refuse({ ledgerId: 9 }, books.admin)).toBe('VALIDATION_ERROR 账套不存在')
  books.db.exec(`UPDATE ledgers SET taxpayer_identification_number = '  '`)
  expect(await refuse()).toBe('VALIDATION_ERROR 纳税人识别号不能为空')
})

test('amounts for which the form has no line are refused, also from an earlier month of the year', async () => {
  const refusal = (labels: string) =>
    `INTERNAL_ERROR 当前税务模板不包含${labels}，无法正确计算净资产变动额；请导出完整业务活动表`
  await books.post(['3101', 400], ['3102', -400])
  expect(await refuse()).toBe(refusal('“四、非限定性净资产转为限定性净资产”'))
  // The second posting does not replace the first complaint: both lines are now named, joined by 、
  // in a single message.
  await books.post(['2209', 800], ['320101', -800])
  expect(await refuse()).toBe(refusal('“四、非限定性净资产转为限定性净资产”、“五、以前年度净资产调整”'))
})

test('an earlier file is replaced only when that is asked for', async () => {
  writeEarlierFile()
  expect(await refuse()).toBe('CONFLICT 输出文件已存在，请更换文件名或传入 overwrite=true')
  expect(readFileSync(output, 'utf8')).toBe('earlier')
  // The flag is also accepted as text in capitals.
  await exportTaxTemplateCommand(clerk, request({ overwrite: 'TRUE' }))
  expect(readFileSync(output, 'utf8')).toMatch(/^PK/)
})

test('a cut-off form in the working folder is an error, and the earlier file stays', async () => {
  writeEarlierFile()
  const cutOff = join(folder, TAX_TEMPLATE_PATH)
  mkdirSync(dirname(cutOff), { recursive: true })
  // A zip file has its directory at the end, so losing the last 1000 bytes makes the form
  // unreadable. The intact form has to be located before `process.cwd` is replaced below.
  writeFileSync(cutOff, readFileSync(resolveTemplatePath()).subarray(0, -1000))
  const workingFolder = vi.spyOn(process, 'cwd').mockReturnValue(folder)
  // Registered before the expectations, so the real working folder comes back even if one of them
  // fails.
  onTestFinished(() => workingFolder.mockRestore())
  // Overwriting is allowed here to get past the conflict over the existing file and as far as
  // reading the form. The path in the message shows that the form in the working folder was used.
  expect(await refuse({ overwrite: true })).toContain(`INTERNAL_ERROR 税务模板文件已损坏：${cutOff}`)
  expect(readFileSync(output, 'utf8')).toBe('earlier')
})
