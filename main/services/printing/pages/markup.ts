/*
 * Builds the HTML around printed content, from single elements and column groups up to sheets and
 * the complete page. Text passes through escapeHtml in textElement and in the page title, while
 * the other strings are inserted as they are, so callers must hand over finished markup and CSS
 * there.
 */
import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import { escapeHtml } from '../../../../shared/escapeHtml.ts'
import { buildPagePolicy } from '../../pages/pagePolicy.ts'
import { buildStyleVariables, PRESETS } from '../printSettings.ts'
import { SHEET_STYLE } from './sheetStyle.ts'

export function textElement(tag: string, text: string, className?: string): string {
  return `<${tag}${className ? ` class="${className}"` : ''}>${escapeHtml(text)}</${tag}>`
}

export function buildColumnGroup(widthsPercent: readonly number[]): string {
  return `<colgroup>${widthsPercent.map((width) => `<col style="width: ${width}%">`).join('')}</colgroup>`
}

/** One sheet of paper. */
export function buildSection(content: string, { isBook = false, pageBreak = false }): string {
  // Flags that are off leave false in the list, which the filter drops: a plain last page has the
  // class "print-segment" alone.
  const classes = ['print-segment', isBook && 'print-segment-book', pageBreak && 'page-break']
  return `<section class="${classes.filter(Boolean).join(' ')}">${content}</section>`
}

interface SheetPage {
  title: string
  settings: PrintPreviewSettings
  body: string
  /** Rules beside those of the sheets. */
  style?: string
  /** Without it the page runs no script at all. */
  scriptNonce?: string
}

/** A whole page that shows sheets and loads nothing. */
export function buildSheetPage({ title, settings, body, style = '', scriptNonce }: SheetPage): string {
  // The extra style follows the sheet rules, so at equal specificity it wins; the measuring page
  // relies on this order to lift the sheet's minimum height.
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="UTF-8">
<meta http-equiv="Content-Security-Policy" content="${buildPagePolicy(scriptNonce)}">
<title>${escapeHtml(title)}</title>
<style>
@page { size: A4 ${settings.orientation}; margin: 0; }
:root { ${buildStyleVariables(settings, PRESETS)}; }
${SHEET_STYLE}${style}</style>
</head>
<body>${body}</body>
</html>
`
}
