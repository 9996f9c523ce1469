/*
 * Builds the whole preview page as one HTML text: a toolbar, an empty list for the pages, and a
 * script with the data and functions it needs. The functions travel as their own source text and
 * run in the browser, where this module's imports don't exist. The page's script later fills the
 * list and the status line. A static export uses the same page with its controls switched off.
 */
import { randomBytes } from 'node:crypto'
import type { PrintPreviewModel, PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import { fitText } from '../pages/fitText.ts'
import { buildSheetPage, textElement } from '../pages/markup.ts'
import {
  buildStyleVariables,
  normalizePrintPreviewSettings,
  PRESETS,
  PRINT_PREVIEW_SCALE_OPTIONS,
} from '../printSettings.ts'
import { preparePageCards } from './pageCards.ts'
import { type PreviewStart, runPreview } from './previewScript.ts'
import { PREVIEW_STYLE } from './previewStyle.ts'

type Choices = [value: string | number, label: string][]

/**
 * The first item becomes the select's name, which the page's script reads back as the key of the
 * setting, so the two must match.
 */
const SELECTS: [setting: keyof PrintPreviewSettings, label: string, Choices][] = [
  ['orientation', '纸张方向', Object.entries({ portrait: '竖向', landscape: '横向' })],
  ['scalePercent', '缩放', PRINT_PREVIEW_SCALE_OPTIONS.map((percent) => [percent, `${percent}%`])],
  ['marginPreset', '页边距', Object.entries({ default: '标准', narrow: '窄', 'extra-narrow': '极窄' })],
  [
    'densityPreset',
    '内容密度',
    Object.entries({ default: '标准', compact: '紧凑', 'ultra-compact': '超紧凑' }),
  ],
]

const STATIC_NOTE = '离线 HTML 快照仅保留当前版式；如需 PDF，请改用 CLI `print export-pdf`。'

/** The page of every window that shows or prints a job. Its static form is a file that any browser can open. */
export function buildPagedPrintPreviewHtml(
  jobId: string,
  model: PrintPreviewModel,
  { staticExport = false } = {},
): string {
  // The script tag and the page around it must get the same value, so it is made once for each
  // page built.
  const scriptNonce = randomBytes(24).toString('base64')
  const defaultSettings = normalizePrintPreviewSettings(model.settings, model.orientation)
  const start: PreviewStart = { jobId, model, defaultSettings, staticExport, presets: PRESETS }
  // Without a "<" no text of the books can end the script.
  const data = JSON.stringify(start).replaceAll('<', '\\u003c')
  // Each function is written out as source, so it may use only its parameters and what the browser
  // offers. That is why the presets travel in the data and `fitText` is handed over as an
  // argument.
  const tools = `{ normalize: ${normalizePrintPreviewSettings}, toStyle: ${buildStyleVariables}, showCards: (${preparePageCards})(${fitText}) }`
  // The script stands last because it looks up the list and the selects as soon as it runs.
  const body = [
    buildToolbar(start),
    '<main class="preview-canvas" tabindex="0" autofocus><div id="page-list"></div></main>',
    `<script nonce="${scriptNonce}">(${runPreview})(${data}, ${tools})</script>`,
  ].join('\n')
  return buildSheetPage({
    title: model.title,
    settings: defaultSettings,
    style: PREVIEW_STYLE,
    scriptNonce,
    body,
  })
}

function buildToolbar({ model, defaultSettings, staticExport }: PreviewStart): string {
  const selects = SELECTS.map(([setting, label, choices]) => {
    // The comparison is strict: a scale of 80 selects the option only if both sides are numbers.
    const options = choices.map(
      ([value, text]) =>
        `<option value="${value}"${value === defaultSettings[setting] ? ' selected' : ''}>${text}</option>`,
    )
    // `handleSettingChange` tests the locks in the same way; a change here belongs there too.
    const isOff = staticExport || setting in (model.controlLocks ?? {})
    return `<label>${label}<select name="${setting}" aria-label="${label}"${isOff ? ' disabled' : ''}>${options.join('')}</select></label>`
  })
  // The close button is left out of this, since it needs nothing from the application.
  const off = staticExport ? ' disabled aria-disabled="true"' : ''
  return [
    '<header class="preview-toolbar">',
    `<div class="preview-heading">${textElement('h1', model.title)}<div id="status" class="preview-status" role="status"></div></div>`,
    ...selects,
    `<button type="button" id="reset"${off}>恢复默认</button>`,
    `<button type="button" id="print-job" class="primary"${off}>打印</button>`,
    `<button type="button" id="export-pdf"${off}>导出 PDF</button>`,
    '<button type="button" id="close-window">关闭</button>',
    staticExport ? textElement('div', STATIC_NOTE, 'preview-static-note') : '',
    '</header>',
  ].join('')
}
