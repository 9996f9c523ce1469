import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { escapeHtml } from '../../../shared/escapeHtml.ts'
import { pageFileUrl } from '../../pageFileUrl.ts'
import type { PageSource } from '../../windows.ts'
import { addIcon } from './pageIcon.ts'
import { type ServedDocument, UI_ORIGIN } from './pageServer.ts'

export type Refusal = 'navigation' | 'embeddedViews' | 'newWindows' | 'permissions'

export const PANEL_ORIGIN = 'https://dialog.invalid'

const UI_PAGES = { main: 'renderer/index.html' }

// Until a page's title has been read, its window's title bar shows its host: so these hosts are names for people.
export const BLANK_ADDRESS = 'https://zelk-accounting/'
const FILE_ADDRESS = 'https://打印预览/'
/** Stands in a window whose page has crashed, so that the user can still be asked before it closes. */
export const PAGE_GONE_ADDRESS = new URL('https://页面已停止工作/').href

/** An address of one window's own. A user name is the one part of it that no title bar shows. */
export function numberAddress(address: string, count: number): string {
  return Object.assign(new URL(address), { username: `window-${count}` }).href
}

const LOST_PAGE = `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>页面已停止工作</title>
<style>body{font:14px/20px system-ui,sans-serif;color:#1c2733;display:grid;place-items:center;height:90vh}</style>
<p>页面已停止工作，尚未保存的修改可能已丢失。请关闭窗口后重新打开。</p></html>`

export function describeLostPage(iconFile?: string): ServedDocument {
  const policy = `default-src 'none'; style-src 'unsafe-inline'; img-src data:; frame-src ${PANEL_ORIGIN}`
  return { read: () => addIcon(LOST_PAGE, iconFile), headers: { 'content-security-policy': policy } }
}

/** What a window shows until its own page has loaded. */
export function buildBlankHtml(title: string): string {
  return `<title>${escapeHtml(title)}</title><body style="background:#f5f7f9">`
}

export function describeBlankPage(title: string, iconFile?: string): ServedDocument {
  return { read: () => addIcon(buildBlankHtml(title), iconFile), headers: {} }
}

export interface PageDocument extends ServedDocument {
  /** Where the browser loads it. */
  address: string
  /** What the application calls its address. */
  url: string
}

interface PageSetting {
  contentsId: number
  uiFolder: string
  iconFile?: string
  refused: ReadonlySet<Refusal>
}

/** A local page file stands apart from the UI's origin and may load nothing: it reaches neither the UI nor another file. */
export function describePage(
  page: PageSource,
  { contentsId, uiFolder, iconFile, refused }: PageSetting,
): PageDocument {
  if ('ui' in page) {
    const address = `${UI_ORIGIN}/${UI_PAGES[page.ui]}`
    const read = () => readFile(join(uiFolder, UI_PAGES[page.ui]))
    return { address, url: address, read, headers: buildHeaders(UI_POLICY, refused) }
  }
  const file = resolve(page.file)
  return {
    address: numberAddress(FILE_ADDRESS, contentsId),
    url: pageFileUrl(file),
    read: async () => addIcon(admitPanels(await readFile(file, 'utf8')), iconFile),
    headers: buildHeaders(FILE_POLICY, refused),
  }
}

const UI_POLICY = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
]
const FILE_POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data:',
  'font-src data:',
]

function buildHeaders(policy: string[], refused: ReadonlySet<Refusal>): Record<string, string> {
  const frames = refused.has('embeddedViews') ? PANEL_ORIGIN : `'self' ${PANEL_ORIGIN}`
  const whole = [
    ...policy,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    `frame-src ${frames}`,
  ]
  // A sandbox without "allow-popups" opens no window, whatever the page tries.
  if (refused.has('newWindows'))
    whole.push('sandbox allow-scripts allow-same-origin allow-forms allow-modals')
  return {
    'content-security-policy': whole.join('; '),
    ...(refused.has('permissions') && { 'permissions-policy': REFUSED_FEATURES }),
  }
}

/** What the browser would ask the user about without a permission of its own that could be refused beforehand. */
const REFUSED_FEATURES = ['bluetooth', 'camera', 'display-capture', 'hid', 'microphone', 'serial', 'usb']
  .map((feature) => `${feature}=()`)
  .join(', ')

/** A page whose own policy forbids frames must still be covered by the application's dialogs. */
function admitPanels(html: string): string {
  return html.replace(
    /(<meta[^>]*content-security-policy[^>]*?)frame-src 'none'/i,
    `$1frame-src ${PANEL_ORIGIN}`,
  )
}
