/*
 * Shows a folder's rows in a scrolling list and fills in sizes and times as they come into view.
 * show replaces the rows, draw keeps just the elements near the visible part, and a short timer
 * after each draw asks for the details still unknown, whose arrival draws again. The owner moves
 * the active row through activate and hears of clicks through events. Positions are computed from
 * one fixed row height, so the styles have to agree with it.
 */
import type { FileDetails, FolderListing } from '../fileQuestions.ts'
import type { PageKit } from './pageKit.ts'

export interface FileRow {
  name: string
  isFolder: boolean
}

export interface FileListEvents {
  picked(row: FileRow): void
  opened(row: FileRow): void
  loadDetails(folder: string, names: string[]): Promise<(FileDetails | null)[]>
}

export type FileList = ReturnType<typeof createFileList>

/**
 * The list of a folder. Only the rows in sight are drawn and looked up, so that a folder with tens of thousands of
 * files opens like any other. Runs in the page.
 */
export function createFileList(kit: PageKit, events: FileListEvents) {
  const rowHeight = 32
  // With numeric, 2.xlsx comes before 10.xlsx.
  const collator = new Intl.Collator('zh-CN', { numeric: true })
  const head = kit.build(
    'div',
    { class: 'row head' },
    ...['名称', '修改时间', '大小'].map((title) => kit.build('span', {}, title)),
  )
  const track = kit.build('div', { class: 'track', role: 'listbox', id: 'list', 'aria-label': '文件列表' })
  const scroller = kit.build('div', { class: 'rows' }, head, track)
  const empty = kit.build('p', { class: 'empty' })
  const element = kit.build('div', { class: 'list' }, scroller, empty)
  let folder = ''
  let rows: FileRow[] = []
  let lowerCaseNames: string[] = []
  // -1 means that no row is active.
  let active = -1
  const drawn = new Map<number, HTMLElement>()
  let details = new Map<string, FileDetails | null>()
  let detailsTimer = 0

  function show(listing: FolderListing, emptyText: string): void {
    const sorted = (names: string[], isFolder: boolean) =>
      names.sort(collator.compare).map((name) => ({ name, isFolder }))
    folder = listing.path
    rows = [...sorted(listing.folders, true), ...sorted(listing.files, false)]
    lowerCaseNames = rows.map((row) => row.name.toLowerCase())
    // A new map rather than a cleared one: completeDetails compares the maps to notice that its
    // answer belongs to a listing no longer shown.
    details = new Map()
    drawn.clear()
    track.replaceChildren()
    active = -1
    empty.textContent = rows.length === 0 ? emptyText : ''
    // The track gets the height of all rows, drawn or not, so the scrollbar fits: 1000 rows make
    // 32000px.
    track.style.height = `${rows.length * rowHeight}px`
    scroller.scrollTop = 0
    draw()
  }

  /** Rows that stay in sight keep their elements: a press must find at its end what it began on. */
  function draw(): void {
    // Up to four spare rows are kept on either side. At scrollTop 320 and a height of 320, first
    // is 10 - 4 = 6 and last is 6 + 10 + 8 = 24, so rows 6 to 23 are drawn.
    const first = Math.max(0, Math.floor(scroller.scrollTop / rowHeight) - 4)
    const last = Math.min(rows.length, first + Math.ceil(scroller.clientHeight / rowHeight) + 8)
    for (const [index, row] of drawn) {
      if (index >= first && index < last) continue
      row.remove()
      drawn.delete(index)
    }
    for (let index = first; index < last; index += 1) {
      if (!drawn.has(index)) drawn.set(index, drawRow(rows[index]!, index))
      fillRow(drawn.get(index)!, rows[index]!, index === active)
    }
    clearTimeout(detailsTimer)
    // Each draw restarts the timer, so details are asked for once scrolling pauses for 40 ms.
    detailsTimer = window.setTimeout(() => completeDetails(rows.slice(first, last)), 40)
  }

  function drawRow(row: FileRow, index: number): HTMLElement {
    const element = kit.build(
      'div',
      {
        class: 'row',
        role: 'option',
        id: `row-${index}`,
        'aria-setsize': String(rows.length),
        'aria-posinset': String(index + 1),
      },
      kit.icon(row.isFolder ? 'folder' : 'file'),
      kit.build('span', { class: 'name', title: row.name }, row.name),
      kit.build('span', {}),
      kit.build('span', {}),
    )
    element.style.top = `${index * rowHeight}px`
    element.dataset.index = String(index)
    track.append(element)
    return element
  }

  function fillRow(element: HTMLElement, row: FileRow, isActive: boolean): void {
    const known = details.get(row.name)
    element.setAttribute('aria-selected', String(isActive))
    element.children[2]!.textContent = known ? formatTime(known.modifiedMs) : ''
    element.children[3]!.textContent = known && !row.isFolder ? formatSize(known.sizeBytes) : ''
  }

  async function completeDetails(shown: FileRow[]): Promise<void> {
    const names = shown.map((row) => row.name).filter((name) => !details.has(name))
    if (names.length === 0) return
    const target = details
    const found = await events.loadDetails(folder, names)
    names.forEach((name, index) => {
      // A name without an answer is stored as null. It then counts as known, and the draw below
      // doesn't lead to asking for it again and again.
      target.set(name, found[index] ?? null)
    })
    if (target === details) draw()
  }

  function formatTime(ms: number): string {
    // toISOString prints UTC, so the time is shifted first: at UTC+8 the offset is -480 minutes,
    // and 04:30 UTC reads 12:30.
    const local = new Date(ms - new Date(ms).getTimezoneOffset() * 60_000)
    return local.toISOString().slice(0, 16).replace('T', ' ')
  }

  function formatSize(bytes: number): string {
    if (bytes < 1024) return `${bytes} B`
    if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)} KB`
    return bytes < 1024 ** 3 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${(bytes / 1024 ** 3).toFixed(1)} GB`
  }

  function activate(index: number): FileRow | undefined {
    active = Math.min(index, rows.length - 1)
    const top = active * rowHeight
    if (active >= 0 && top < scroller.scrollTop) scroller.scrollTop = top
    // Two row heights: one for the row, one for the head above the track. With a height of 320,
    // row 20 has top 640 and scrolls to 640 + 64 - 320 = 384.
    const bottom = top + 2 * rowHeight - scroller.clientHeight
    if (active >= 0 && bottom > scroller.scrollTop) scroller.scrollTop = bottom
    draw()
    return rows[active]
  }

  /** The row of that very name, else the first that begins so. */
  function find(text: string): number {
    // Empty text would match the first row, so the caller has to leave that case out.
    const wanted = text.toLowerCase()
    const exact = lowerCaseNames.indexOf(wanted)
    return exact >= 0 ? exact : lowerCaseNames.findIndex((name) => name.startsWith(wanted))
  }

  function rowOf(event: Event): FileRow | undefined {
    // The head is a .row too, but outside the track, so clicks on it give undefined.
    const row = (event.target as Element).closest<HTMLElement>('.track .row')
    return row ? rows[Number(row.dataset.index)] : undefined
  }

  scroller.addEventListener('scroll', draw)
  new ResizeObserver(draw).observe(scroller)
  // The focus stays in the name field: the list is walked through from there.
  element.addEventListener('mousedown', (event) => event.preventDefault())
  scroller.addEventListener('click', (event) => {
    const row = rowOf(event)
    if (!row) return
    activate(rows.indexOf(row))
    events.picked(row)
  })
  scroller.addEventListener('dblclick', (event) => {
    const row = rowOf(event)
    if (row) events.opened(row)
  })

  return {
    element,
    show,
    activate,
    find,
    activeIndex: () => active,
    activeRow: () => rows[active],
    // One row less for the head and one to keep in view as the page turns: a height of 320 gives
    // 10 - 2 = 8.
    pageSize: () => Math.max(1, Math.floor(scroller.clientHeight / rowHeight) - 2),
  }
}
