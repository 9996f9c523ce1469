/*
 * Runs the preview's controls in the browser. A change of settings or a reset asks the application
 * for a new layout, and its reply replaces the model, the settings and the cards on show. Printing
 * and exporting share the same path through `ask`, which turns replies and errors into one status
 * text. A static page has no bridge, so its branches return or use the browser before reaching
 * `printPreview`.
 */
import type { LegacyIpcResult } from '../../../../shared/contracts/reply.ts'
import type {
  PrintPreviewModel,
  PrintPreviewSettings,
  PrintRequests,
} from '../../../../shared/contracts/requests/print.ts'
import type { buildStyleVariables, normalizePrintPreviewSettings, PRESETS } from '../printSettings.ts'

/** What the page is built with. */
export interface PreviewStart {
  jobId: string
  model: PrintPreviewModel
  /** Those that the window opens with, and to which the reset goes back. */
  defaultSettings: PrintPreviewSettings
  staticExport: boolean
  presets: typeof PRESETS
}

interface PreviewTools {
  normalize: typeof normalizePrintPreviewSettings
  toStyle: typeof buildStyleVariables
  showCards(model: PrintPreviewModel): void
}

/** The window's bridge. Only a preview has it; the other windows of this page are never clicked. */
declare const printPreview: Pick<PrintRequests, 'updatePreviewSettings' | 'print' | 'exportPdf'>

/** Runs in the preview page, from its own source. */
export function runPreview(
  { jobId, model: firstModel, defaultSettings, staticExport, presets }: PreviewStart,
  { normalize, toStyle, showCards }: PreviewTools,
): void {
  const element = (id: string) => document.getElementById(id)!
  const selects = [...document.querySelectorAll('select')]
  let model = firstModel
  let activeSettings = defaultSettings
  let isLayingOut = false
  // Numbers the requests that go through `ask`, so that an older one can tell it has been
  // overtaken.
  let lastPress = 0

  function say(text: string, tone: 'plain' | 'good' | 'warning' | 'bad' = 'plain'): void {
    element('status').textContent = text
    element('status').dataset.tone = tone
  }

  function sayPages(): void {
    const count = model.diagnostics.oversizeRowKeys.length
    if (count > 0) say(`提示：仍有 ${count} 行内容超过单页高度，打印结果可能被截断。`, 'warning')
    else say(`共 ${model.pageCount} 页`)
  }

  // The root's inline style is replaced as a whole, so `toStyle` has to supply every variable the
  // sheets need. The selects are then set to what really applies, which also takes back a choice
  // that was dropped during a layout.
  function applySettings(settings: PrintPreviewSettings): void {
    activeSettings = normalize(settings, defaultSettings.orientation)
    document.documentElement.style.cssText = toStyle(activeSettings, presets)
    for (const select of selects)
      select.value = String(activeSettings[select.name as keyof PrintPreviewSettings])
  }

  // Settings come before cards, so the new pages are laid out with the new scale and margins from
  // the start.
  function renderPreviewModel(next: PrintPreviewModel): void {
    model = next
    Object.assign(globalThis, { __PRINT_PREVIEW_MODEL__: model })
    applySettings(model.settings)
    showCards(model)
  }

  /** Whatever goes wrong ends on the status line, which tells of the latest press alone. */
  async function ask<Data>(
    request: () => Promise<LegacyIpcResult<Data>>,
    failureText: string,
    saySuccess: () => void,
    take: (data: Data) => void = () => {},
  ): Promise<void> {
    // If press 1 is answered after press 2 has begun, 1 is not equal to 2 and its outcome stays
    // unsaid. Its data is still taken, because `take` runs before that comparison. An error thrown
    // by `take` is caught and reported like a failed request.
    const press = ++lastPress
    let sayOutcome = saySuccess
    try {
      const reply = await request()
      if (reply.success) take(reply)
      else if (reply.cancelled) sayOutcome = sayPages
      else sayOutcome = () => say(reply.error || failureText, 'bad')
    } catch (error) {
      sayOutcome = () => say((error as Error | undefined)?.message || failureText, 'bad')
    }
    if (press === lastPress) sayOutcome()
  }

  async function refreshPreviewModel(settings: PrintPreviewSettings): Promise<void> {
    if (staticExport) {
      // The same pages are shown again with the new style; which rows stand on which page does not
      // change.
      applySettings(settings)
      showCards(model)
      return say('离线 HTML 快照不支持重新分页；请重新运行 CLI 打印命令生成新文件。', 'warning')
    }
    // A change during a running layout is dropped, not queued. `ask` catches failed requests, so
    // the flag is cleared after them as well.
    if (isLayingOut) return
    isLayingOut = true
    say('正在重排分页...')
    await ask(
      () => printPreview.updatePreviewSettings({ jobId, settings }),
      '更新打印预览失败',
      sayPages,
      (reply) => renderPreviewModel(reply.model),
    )
    isLayingOut = false
  }

  function handleSettingChange(change: Partial<Record<keyof PrintPreviewSettings, unknown>>): Promise<void> {
    // Locks are read from the model of the opening, so a later reply can't lift them.
    const allowed = Object.entries(change).filter(([name]) => !(name in (firstModel.controlLocks ?? {})))
    const settings = { ...activeSettings, ...Object.fromEntries(allowed) }
    return refreshPreviewModel(normalize(settings, defaultSettings.orientation))
  }

  function resetPreviewSettings(): Promise<void> {
    // No filter for locks is needed: these are the opening's own settings.
    return refreshPreviewModel(defaultSettings)
  }

  async function triggerPrint(id: string): Promise<void> {
    say('处理中...')
    if (!staticExport)
      return ask(
        () => printPreview.print(id),
        '打印失败。',
        () => say('已提交系统打印。', 'good'),
      )
    // Without the bridge the browser's own print dialog does the work, and no reply tells how it
    // ended.
    window.print()
    say('已触发浏览器打印。')
  }

  async function triggerExportPdf(id: string): Promise<void> {
    if (staticExport)
      return say('离线 HTML 不支持直接导出 PDF，请使用浏览器打印为 PDF 或 CLI print export-pdf。', 'bad')
    say('处理中...')
    await ask(
      () => printPreview.exportPdf(id),
      '导出 PDF 失败。',
      () => say('打印版 PDF 已导出。', 'good'),
    )
  }

  /** The second click of a double click would print everything again. */
  function onClick(id: string, act: () => unknown): void {
    // A key press or a scripted click has a detail of 0 and a first mouse click 1, so both act;
    // the second of a double click has 2 and is ignored.
    element(id).addEventListener('click', ({ detail }) => detail <= 1 && act())
  }

  // Makes the actions callable from outside this function. The model is null until the page has
  // loaded.
  Object.assign(globalThis, {
    __PRINT_PREVIEW_MODEL__: null,
    handleSettingChange,
    resetPreviewSettings,
    triggerPrint,
    triggerExportPdf,
  })
  // `applySettings` sets the selects by script, which fires no `change`, so the first rendering
  // sends no request even though the listeners are already in place.
  addEventListener('load', () => {
    for (const select of selects)
      select.addEventListener('change', () => handleSettingChange({ [select.name]: select.value }))
    onClick('reset', resetPreviewSettings)
    onClick('print-job', () => triggerPrint(jobId))
    onClick('export-pdf', () => triggerExportPdf(jobId))
    onClick('close-window', () => window.close())
    renderPreviewModel(firstModel)
    sayPages()
  })
}
