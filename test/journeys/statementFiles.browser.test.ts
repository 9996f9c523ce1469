/*
 * Generates the statements of two accounting standards from one large voucher, exports them as
 * workbooks and PDFs, and reads the files back. The stored snapshot serves as the yardstick: as
 * often as the amount stands in its cells, it must stand in both files. Afterwards the built
 * desktop program exports one statement from the same data, and the snapshots are deleted last
 * because the exports need them.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { expect, test, vi } from 'vitest'
import type { ReportSnapshotDetail } from '../../shared/contracts/requests/report.ts'
import { createAppData } from '../support/desktop.ts'
import { openInstalledCli } from '../support/installedCli.ts'
import { readPdf } from '../support/readPdf.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

/**
 * The ampersand and the tags would change or vanish if the name were put into a page without
 * escaping, so finding it unchanged in the PDF proves the escaping.
 */
const NAME = 'A&B <i>总部</i>'
const AMOUNT = '1,234,567,890.12'
/**
 * Holds a single month as well as a range, so that one payload serves the different statement
 * types. The voucher below is saved but not posted, and without the last field its amount would be
 * left out.
 */
const MONTHS = {
  month: '2026-01',
  startPeriod: '2026-01',
  endPeriod: '2026-03',
  includeUnpostedVouchers: true,
}

/**
 * Standard, the subject that takes the capital in its chart, and the statements it offers.
 */
const STANDARDS = [
  ['enterprise', '4001', ['balance_sheet', 'income_statement', 'cashflow_statement', 'equity_statement']],
  ['npo', '3101', ['balance_sheet', 'activity_statement', 'cashflow_statement']],
] as const

test.each(STANDARDS)(
  'every %s statement is generated, handed out and deleted by command line',
  async (standardType, capital, types) => {
    vi.stubEnv('DISPLAY', '')
    vi.stubEnv('WAYLAND_DISPLAY', '')
    const appData = createAppData()
    const directoryPath = createTemporaryFolder()
    const cli = openInstalledCli(appData)
    vi.unstubAllEnvs()
    cli.signIn()
    cli.run('ledger create', { name: NAME, standardType, startPeriod: '2026-01' })
    const entries = [
      { summary: '出资', subjectCode: '1122', debitAmount: '1234567890.12' },
      { summary: '出资', subjectCode: capital, creditAmount: '1234567890.12' },
    ]
    cli.run('voucher save', { ledgerId: 1, voucherDate: '2026-01-15', entries })
    const snapshots = types.map(
      (reportType) =>
        cli.run<{ snapshot: ReportSnapshotDetail }>('report generate', { ledgerId: 1, reportType, ...MONTHS })
          .snapshot,
    )
    const snapshotIds = snapshots.map(({ id }) => id)
    for (const format of ['xlsx', 'pdf'])
      cli.run('report export-batch', { snapshotIds, format, directoryPath })

    for (const { report_name, report_type, content } of snapshots) {
      const { rows } = content.tables![0]!
      // Snapshots hold cents, so 1234567890.12 is looked for as 123456789012.
      const amountCount = rows
        .flatMap(({ cells }) => cells)
        .filter(({ value }) => value === 123456789012).length
      // The voucher sets a receivable against capital and touches neither cash nor income. The
      // other statements therefore count zero, and the checks below then prove that the amount is
      // absent from their files.
      expect(amountCount > 0).toBe(['balance_sheet', 'equity_statement'].includes(report_type))

      const sheet = (await new Workbook().xlsx.readFile(join(directoryPath, `${report_name}.xlsx`)))
        .worksheets[0]!
      // The sheet has four rows besides those of the statement, the second of them naming the
      // ledger.
      expect([sheet.getCell('A2').value, sheet.rowCount]).toEqual([`编制单位：${NAME}`, 4 + rows.length])
      // The strict comparison also demands a real number in yuan; an amount written as text would
      // not be counted.
      expect(
        sheet
          .getSheetValues()
          .flat()
          .filter((value) => value === 1234567890.12),
      ).toHaveLength(amountCount)

      const pages = readPdf(join(directoryPath, `${report_name}.pdf`))
      expect(pages[0]!.text).toContain(NAME)
      // Widths are in points: 595 is upright A4, and 842 is the same sheet on its side for the
      // wide equity statement.
      expect(Math.round(pages[0]!.width)).toBe(report_type === 'equity_statement' ? 842 : 595)
      // An amount that broke across lines, or ran into its neighbour, would be another word.
      expect(pages.flatMap(({ words }) => words).filter(({ text }) => text === AMOUNT)).toHaveLength(
        amountCount,
      )
      if (report_type === 'income_statement') {
        const leftOf = (label: string) => pages[0]!.words.find(({ text }) => text === label)!.left
        // Interest income is a part of the financial expenses above it, and must be printed
        // visibly indented.
        expect(leftOf('利息收入') - leftOf('财务费用')).toBeGreaterThan(3)
      }
    }

    const filePath = join(directoryPath, 'desktop.pdf')
    const words = ['report', 'export', '--snapshotId', '1', '--format', 'pdf', '--filePath', filePath]
    // NODE_OPTIONS is emptied so that options meant for the test run do not reach the program. The
    // shared data folder is what makes snapshot 1 known to it.
    const embedded = spawnSync(process.execPath, [resolve('build/main/start.js'), '--cli', ...words], {
      env: { ...process.env, NODE_OPTIONS: '', DISPLAY: '', ZELKACC_E2E_APPDATA_PATH: appData },
      encoding: 'utf8',
    })
    expect([embedded.status, embedded.stderr]).toEqual([0, ''])
    expect(readPdf(filePath)[0]!.text).toContain(NAME)
    // The folder must exist and be empty: pages made for printing are cleared away once the PDF is
    // written.
    expect(readdirSync(join(appData, 'zelk-app', 'print-pages'))).toEqual([])

    for (const snapshotId of snapshotIds) cli.run('report delete', { ledgerId: 1, snapshotId })
    expect(cli.run('report list', { ledgerId: 1 })).toEqual([])
  },
)
