/*
 * Follows print jobs from their creation to their removal, once through the windows and once for
 * each of two command lines. openBooks prepares the same small ledger for all of them and returns
 * the means to run further commands. The window test prints two vouchers and signs out behind an
 * open preview. The command line test changes, exports, ages and disposes of jobs, and switches
 * between two users to see who may reach which job.
 */
import { execFile } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { ADMIN_PASSWORD, createAppData, signIn, startDesktop } from '../support/desktop.ts'
import { buildJournalPayload } from '../support/features/journalPrint.ts'
import { buildInstalledEnvironment, prepareBuild } from '../support/launcher.ts'
import { createPageUser } from '../support/pageUser.ts'
import { POINTS_PER_MM, readPdf } from '../support/readPdf.ts'

const ROOT = resolve(import.meta.dirname, '../..')
/**
 * The closing tag in the name would end a script block early if it were written into an HTML page
 * as it is.
 */
const NAME = '晨光</script>商贸'

/** One ledger with two vouchers of this month. Answers a command line on which the administrator is signed in. */
async function openBooks(appData: string, program: string[]) {
  const env = { ...buildInstalledEnvironment(appData, ADMIN_PASSWORD), ZELKACC_E2E_APPDATA_PATH: appData }
  // Runs one command in a process of its own, with the payload on its standard input. A failing
  // command does not reject the promise: its exit code and message are part of the answer, since
  // many checks are about refusals. The changes apply to the environment of this one call.
  const run = (command: string, payload: object, changes: NodeJS.ProcessEnv = {}) =>
    new Promise<{ exitCode: unknown; data: Record<string, unknown>; message?: string }>((done) => {
      const words = [...program, ...command.split(' '), '--payload-stdin']
      execFile(
        process.execPath,
        words,
        { cwd: ROOT, env: { ...env, ...changes } },
        (failure, stdout, stderr) => {
          const { data, error } = JSON.parse(stdout || stderr)
          done({ exitCode: failure?.code ?? 0, data, message: error?.message })
        },
      ).stdin!.end(JSON.stringify(payload))
    })
  const signInAs = (username: string) => run('auth login', { username, password: ADMIN_PASSWORD })

  // The Swedish format writes a date as year-month-day in local time, so the first seven
  // characters are the period, such as 2025-03.
  const period = new Date().toLocaleDateString('sv').slice(0, 7)
  await signInAs('admin')
  await run('ledger create', { name: NAME, standardType: 'enterprise', startPeriod: period })
  for (const description of ['赊购材料', '计提房租']) {
    const entries = [
      { subjectCode: '1122', debitAmount: 1234.5 },
      { subjectCode: '2202', creditAmount: 1234.5 },
    ]
    await run('voucher save', { ledgerId: 1, voucherDate: `${period}-01`, description, entries })
  }
  return { run, signInAs }
}

test('two vouchers from the list to a PDF, and a preview that ends with the sign-in', async () => {
  const appData = createAppData()
  await openBooks(appData, ['main/start.ts', '--cli'])
  const desktop = await startDesktop(appData)
  const page = await desktop.mainPage()
  const user = createPageUser(page)
  await signIn(desktop)
  await user.openFeature('账务处理', '凭证管理')
  await user.see('当前筛选共 2 张')
  await user.goTo('凭证列表')
  // Space ticks the voucher in focus, and the arrow moves to the second one.
  await user.pressKeys('Space', 'ArrowDown', 'Space')
  await desktop.press('打印预览')
  await desktop.press('打开打印预览')
  await desktop.see('共 2 页')

  const preview = (await page.browser().pages()).find((other) => other.url().startsWith('https://window-'))!
  await preview.select('[name=marginPreset]', 'extra-narrow')
  // The new margins take effect with a second layout. An export before that would still have the
  // old ones.
  await preview.waitForFunction('__PRINT_PREVIEW_MODEL__.layoutVersion === 2')
  const filePath = join(appData, '凭证.pdf')
  await desktop.press('导出 PDF')
  await desktop.type('文件名', filePath)
  await desktop.press('保存')
  await desktop.see('打印版 PDF 已导出。')
  const sheets = readPdf(filePath)
  // One voucher a sheet, with its description on both of its lines. The pattern also looks for
  // words from the preview's own controls, which must not be printed.
  expect(sheets.map(({ text }) => text.match(/赊购材料|计提房租|导出|页/g))).toEqual([
    ['赊购材料', '赊购材料'],
    ['计提房租', '计提房租'],
  ])
  expect(Math.min(...sheets[0]!.words.map(({ left }) => left))).toBeLessThan(8 * POINTS_PER_MM)

  await page.locator('::-p-text(退出登录)').click()
  await user.see('密码')
  // The preview stays open after the sign-out, but its next request has to be refused.
  await desktop.press('恢复默认')
  await desktop.see('登录态已失效或无权访问，请重新登录')
})

test.each([
  ['zelkacc', ['build/main/zelkacc.js']],
  ['the desktop executable', ['build/main/start.js', '--cli']],
])("a job's life on the command line of %s", async (_, program) => {
  const appData = createAppData()
  prepareBuild()
  const { run, signInAs } = await openBooks(appData, program)
  const journal = { ...buildJournalPayload(1, 60), ledgerName: NAME }
  const jobs = join(appData, 'zelk-app', 'print-jobs')

  const { data: job } = await run('print prepare', journal)
  // One process changes the job while five others read it. All six must succeed, so no reader may
  // meet a half-written job.
  const changes = await Promise.all([
    run('print update-settings', { ...job, settings: { orientation: 'landscape' } }),
    ...Array.from({ length: 5 }, () => run('print status', job)),
  ])
  expect(changes.map(({ exitCode }) => exitCode)).toEqual(Array(6).fill(0))
  const { data: model } = await run('print model', job)
  expect(model).toMatchObject({ orientation: 'landscape', layoutVersion: 2 })

  const [pdf, html] = [join(appData, 'a.pdf'), join(appData, 'a.html')]
  await run('print export-pdf', { ...job, outputPath: pdf })
  await run('print export-html', { ...job, outputPath: html })
  // The ledger's name must be on each page, and the PDF must have as many pages as the model
  // announced.
  expect(readPdf(pdf).map(({ text }) => text.includes(NAME))).toEqual(Array(model.pageCount).fill(true))
  expect(readFileSync(html, 'utf8').match(/<\/script>/g)).toHaveLength(1)

  const noBrowser = { ZELKACC_BROWSER: join(appData, 'none') }
  // Without a browser the pages cannot be measured and are estimated: 60 rows at eleven a page
  // need six.
  const { data: estimated } = await run('print prepare', journal, noBrowser)
  // Turned, as this user printed the last journal: eleven estimated rows a page.
  expect((await run('print status', estimated)).data).toMatchObject({ status: 'ready', pageCount: 6 })
  expect((await run('print export-pdf', { ...job, outputPath: pdf }, noBrowser)).message).toContain('浏览器')
  if (process.platform === 'linux') {
    const noDisplay = await run('print open-preview', job, { DISPLAY: '', WAYLAND_DISPLAY: '' })
    expect(noDisplay).toMatchObject({ exitCode: 10, message: expect.stringContaining('没有图形显示') })
  }
  // An identifier with a path in it is rejected before it can name a file outside the jobs folder.
  expect(await run('print status', { jobId: '../x' })).toMatchObject({
    exitCode: 10,
    message: '打印任务标识无效',
  })

  const file = join(jobs, `${estimated.jobId}.json`)
  // Sets the last access back to the beginning of the epoch, which stands in for a long wait.
  writeFileSync(file, readFileSync(file, 'utf8').replace(/"lastAccessAt":\d+/, '"lastAccessAt":1'))
  expect((await run('print status', estimated)).exitCode).toBe(5)

  const clerk = {
    username: 'li',
    realName: '小李',
    password: ADMIN_PASSWORD,
    permissions: {},
    ledgerIds: [1],
  }
  const { data: created } = await run('auth create-user', clerk)
  await signInAs('li')
  const { data: own } = await run('print prepare', { type: 'voucher', voucherIds: [1] })
  // Access to the ledger is not enough: the job belongs to the user who prepared it.
  expect(await run('print status', job)).toMatchObject({ exitCode: 4, message: '无权访问该打印任务' })
  await signInAs('admin')
  // Once the ledger is withdrawn, even the clerk's own job is closed to him.
  await run('auth update-user', { id: created.userId, ledgerIds: [] })
  await signInAs('li')
  expect((await run('print status', own)).exitCode).toBe(3)

  await signInAs('admin')
  // Two jobs are disposed of here, but the aged one is not. The folders can be empty only if that
  // one was cleared away by itself.
  for (const left of [job, own]) await run('print dispose', left)
  expect([readdirSync(jobs), readdirSync(join(jobs, '../print-pages'))]).toEqual([[], []])
})
