import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { PrintPreviewModel } from '../../../../shared/contracts/requests/print.ts'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'
import { providePlatform } from '../../../runtime/platformAccess.ts'
import { createPlatform } from '../../../startup/createPlatform.ts'
import { openPageWindow } from '../pageWindow.ts'
import { buildPagedPrintPreviewHtml } from './previewPage.ts'

const platform = createPlatform({ headless: true })
const asked: unknown[] = []
/**
 * Called anew for every request that has a handler, so a test can change the reply midway or hand
 * out a promise that it settles later.
 */
let answer: () => unknown

beforeAll(() => {
  providePlatform(() => platform)
  // Printing has no handler, as in a preview that a command line has opened.
  for (const request of ['print:updatePreviewSettings', 'print:exportPdf'])
    platform.messages.handle(request, (_, argument) => {
      // Recorded before the answer is sought, so a request that fails or is still waiting counts
      // as well.
      asked.push(argument)
      return answer()
    })
})
afterAll(async () => {
  providePlatform(undefined)
  await platform.close()
})

const SETTINGS = {
  orientation: 'portrait',
  scalePercent: 55,
  marginPreset: 'narrow',
  densityPreset: 'default',
} as const

function buildModel(pageCount: number, fields: Partial<PrintPreviewModel> = {}): PrintPreviewModel {
  const page = {
    kind: 'table',
    firstRowKey: null,
    lastRowKey: null,
    pageHtml: '<section class="print-segment"></section>',
  } as const
  // Put into the page as it is, this title would end the script early. Every test opens with it,
  // and the first also checks that it shows unchanged.
  return {
    title: '</script><!--<script>',
    orientation: 'portrait',
    settings: SETTINGS,
    pageCount,
    pages: Array.from({ length: pageCount }, (_, index) => ({ ...page, pageNumber: index + 1 })),
    diagnostics: { engine: 'page-model', overflowDetected: false, oversizeRowKeys: [], pageRowCounts: [] },
    layoutVersion: 1,
    ...fields,
  }
}

async function openPreview(model: PrintPreviewModel, staticExport = false) {
  // Emptied in place, because the handlers push to this same array.
  asked.length = 0
  const window = await openPageWindow(
    { userDataPath: createTemporaryFolder() },
    { width: 1120, height: 860, show: true, bridge: staticExport ? 'none' : 'printPreview' },
    buildPagedPrintPreviewHtml('job', model, { staticExport }),
  )
  onTestFinished(() => window.destroy())
  const run = (script: string) => window.contents.runScript(script)
  // The selector stands between single quotes in the script, so it must not contain any itself.
  const read = (selector: string, field = 'textContent') =>
    run(`[...document.querySelectorAll('${selector}')].map((element) => element.${field})`)
  return {
    window,
    run,
    read,
    // The list must have exactly one element, so a second status line would fail too.
    seeStatus: (text: string) =>
      expect.poll(() => read('#status'), { timeout: 15_000 }).toEqual([expect.stringContaining(text)]),
    // The braces keep `select` local, so that a second call doesn't declare it again. Setting a
    // value from a script fires no event, hence the explicit `change`.
    choose: (name: string, value: string) =>
      run(
        `{ const select = document.querySelector('[name=${name}]'); select.value = '${value}'; select.dispatchEvent(new Event('change')) }`,
      ),
    click: (id: string) => run(`document.getElementById('${id}').click()`),
  }
}

test('settings are changed one request at a time, and the reset goes back to those of the opening', async () => {
  const { read, seeStatus, choose, click } = await openPreview(buildModel(1))
  expect(await read('h1, title')).toEqual(Array(2).fill('</script><!--<script>'))
  const reply = Promise.withResolvers()
  // The reply is held back, so the second choice falls into the running layout and is dropped. The
  // later check of the selects finds density back at `default`.
  answer = () => reply.promise
  await choose('scalePercent', '80')
  await choose('densityPreset', 'compact')
  await seeStatus('正在重排分页...')
  const settings = { ...SETTINGS, scalePercent: 80 }
  const model = buildModel(2, { settings })
  model.diagnostics = { ...model.diagnostics, overflowDetected: true, oversizeRowKeys: ['a', 'b', 'c'] }
  reply.resolve({ success: true, model })
  await seeStatus('提示：仍有 3 行内容超过单页高度，打印结果可能被截断。')
  expect(await read('select', 'value')).toEqual(['portrait', '80', 'narrow', 'default'])

  answer = () => ({ success: false })
  await click('reset')
  await seeStatus('更新打印预览失败')
  expect(await read('.page-label')).toEqual(['第 1 / 2 页', '第 2 / 2 页'])
  // Two requests in all: the scale of 80, sent as a number though the select gave a string, and
  // the reset to the opening's settings.
  expect(asked).toEqual([settings, SETTINGS].map((sent) => ({ jobId: 'job', settings: sent })))
})

test('what is locked cannot be changed', async () => {
  const { run, read } = await openPreview(
    buildModel(1, { controlLocks: { orientation: true, scalePercent: true } }),
  )
  answer = () => ({ success: false })
  // Calls the page's function directly, since a disabled select would not show whether the script
  // itself keeps the locks. Only the margin gets through.
  await run(`handleSettingChange({ orientation: 'landscape', scalePercent: 100, marginPreset: 'default' })`)
  expect(await read('select:disabled', 'name')).toEqual(['orientation', 'scalePercent'])
  expect(asked).toEqual([{ jobId: 'job', settings: { ...SETTINGS, marginPreset: 'default' } }])
})

test('a cancelled export is no failure, an unanswered request names the commands, and 关闭 closes', async () => {
  const { window, seeStatus, click } = await openPreview(buildModel(3))
  // Printing has no handler here, so the request fails and the error's text reaches the status
  // line.
  await click('print-job')
  await seeStatus('print print')
  answer = () => ({ success: false, cancelled: true })
  await click('export-pdf')
  await seeStatus('共 3 页')
  // The window may be gone before the script call answers, so a rejection is expected here.
  await click('close-window').catch(() => {})
  await expect.poll(() => window.isClosed(), { timeout: 15_000 }).toBe(true)
})

test('the status tells of the latest press alone', async () => {
  const { read, seeStatus, choose, click } = await openPreview(buildModel(1))
  // Replies go out in the order of the requests: layout, first export, second export. The third is
  // ready at once and the first two are settled afterwards, in reverse order.
  const [layout, firstExport] = [Promise.withResolvers(), Promise.withResolvers()]
  const replies = [layout.promise, firstExport.promise, { success: true, filePath: '/a.pdf' }]
  answer = () => replies.shift()
  await choose('scalePercent', '80')
  await click('export-pdf')
  await click('export-pdf')
  await seeStatus('打印版 PDF 已导出。')
  firstExport.resolve({ success: false, error: '打印已取消' })
  layout.resolve({ success: true, model: buildModel(2) })
  // Two labels prove that the late layout was still taken over, although its press no longer
  // speaks on the status line.
  await expect.poll(() => read('.page-label')).toHaveLength(2)
  await seeStatus('打印版 PDF 已导出。')
})

test('the exported page shows its pages, and offers nothing that needs the application', async () => {
  const { run, read, seeStatus } = await openPreview(buildModel(2), true)
  await seeStatus('共 2 页')
  // Options are left out because an option inside a disabled select still counts as enabled.
  expect(await read(':enabled:not(option)')).toEqual(['关闭'])
  await run(`handleSettingChange({ scalePercent: 30 })`)
  await seeStatus('离线 HTML 快照不支持重新分页')
  await run(`triggerExportPdf('job')`)
  await seeStatus('离线 HTML 不支持直接导出 PDF')
})
