/*
 * Checks how tables are cut into pages, first by the estimate alone and then through
 * layoutPrintDocument with fake windows in place of the browser. The fakes answer with chosen
 * sheet and row sizes, fail or stay silent, which covers measured breaks, the lowering of the
 * scale and the fallback to the estimate. buildTable makes tables of one column, and layOut runs
 * the whole path in a temporary folder.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import { provideFakeWindows } from '../../../../test/support/fakeWindows.ts'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'
import type { PrintTableSegment } from '../printDocument.ts'
import { buildDefaultPreviewSettings } from '../printSettings.ts'
import { estimateSinglePageScalePercent, estimateTableRowGroups } from './estimate.ts'
import { layoutPrintDocument } from './layoutPrintDocument.ts'

const PORTRAIT = buildDefaultPreviewSettings('portrait')

afterEach(() => vi.useRealTimers())

/** All rows have one key, as some of a cash-flow statement do. */
function buildTable(texts: number | string[], fields: Partial<PrintTableSegment> = {}): PrintTableSegment {
  const values = typeof texts === 'number' ? Array.from({ length: texts }, (_, index) => `行${index}`) : texts
  const rows = values.map((value) => ({ key: 'same', cells: [{ value }] }))
  return {
    kind: 'table',
    title: '表',
    ledgerName: '',
    columns: [{ key: 'item', label: '项目' }],
    rows,
    ...fields,
  }
}

async function layOut(segments: PrintTableSegment[], userDataPath = createTemporaryFolder()) {
  const document = { title: '表', orientation: 'portrait', showPageNumber: false, segments } as const
  return layoutPrintDocument({ userDataPath }, document, PORTRAIT)
}

// The portrait statement leaves 920 - 124 - 38 = 758 px, room for 22 rows of 34. At half the scale
// a row takes 17 px and 44 fit, since the head isn't scaled. 136 wide characters weigh 217.6 units
// against 108 to a line, so they need three lines; 1600 need 24 lines or 816 px, more than a page
// has.
test.each<[string, PrintTableSegment, Partial<PrintPreviewSettings>, number[], number]>([
  ['no rows', buildTable(0), {}, [0], 0],
  ['a statement', buildTable(23), {}, [22, 1], 0],
  ['half the scale', buildTable(45), { scalePercent: 50 }, [44, 1], 0],
  ['a book', buildTable(12, { headerMode: 'book' }), { orientation: 'landscape' }, [11, 1], 0],
  ['a row of three lines', buildTable([...Array(20).fill('短'), '长'.repeat(136)]), {}, [20, 1], 0],
  ['a row taller than a page', buildTable(['短', '长'.repeat(1600), '短']), {}, [1, 1, 1], 1],
])('the estimate of %s', (_, table, settings, rowCounts, oversizeCount) => {
  const { rowKeyGroups, oversizeRowKeys } = estimateTableRowGroups(table, { ...PORTRAIT, ...settings })
  expect([rowKeyGroups.map((keys) => keys.length), oversizeRowKeys.length]).toEqual([
    rowCounts,
    oversizeCount,
  ])
})

// 40 rows and their head make 1522 px against 920, which gives 59 and then 55; 200 rows would come
// to 10 and are held at 30.
test.each([
  [22, 100],
  [24, 90],
  [40, 55],
  [200, 30],
])('%i rows stand on one page at %i %%', (rowCount, percent) => {
  // The 50 % passed in must not influence the result.
  expect(estimateSinglePageScalePercent(buildTable(rowCount), { ...PORTRAIT, scalePercent: 50 })).toBe(
    percent,
  )
})

test('measured rows fill a page to its last whole pixel, and each stands once though their keys are alike', async () => {
  // The sheet is 1122.5 pixels high.
  provideFakeWindows({
    // 1122 whole pixels less the frame of 122 leave 1000: two rows of 500 fill that exactly, while
    // 500 + 500.25 need a new page. The second table has one row, so an answer with four heights
    // is refused and it keeps its single page.
    script: () => ({ sheetWidth: 793.7, frameHeight: 122, rowHeights: [500, 500, 500, 500.25] }),
  })
  const { pages } = await layOut([buildTable(4), buildTable(['末'], { forceSinglePage: true })])
  expect(pages.map(({ pageHtml }) => pageHtml.match(/行\d|末|page-break/g))).toEqual([
    ['page-break', '行0', '行1'],
    ['page-break', '行2'],
    ['page-break', '行3'],
    ['末'],
  ])
})

test.each([
  ['fits', [500], 100],
  ['runs over until its rows have become lower', [600, 501, 500], 90],
  ['fits at no scale', Array(15).fill(600), 30],
])('a statement of one page that %s', async (_, heightAtEachScale, scalePercent) => {
  // One iterator serves all rounds, so each layout at a lower scale takes the next height. With
  // 1000 px free, 500 + 600 and 500 + 501 run over, and 500 + 500 fits in the third round.
  const heights = heightAtEachScale.values()
  provideFakeWindows({
    script: () => ({ sheetWidth: 793.7, frameHeight: 122, rowHeights: [500, heights.next().value] }),
  })
  expect(await layOut([buildTable(2, { forceSinglePage: true })])).toMatchObject({
    settings: { scalePercent },
    diagnostics: { pageRowCounts: [2] },
  })
})

test.each([
  ['the page does not load', { load: () => Promise.reject(new Error('no browser')) }],
  ['the browser dies', { script: () => Promise.reject(new Error('The browser has closed')) }],
  ['the answer misses rows', { script: () => ({ sheetWidth: 793.7, frameHeight: 0, rowHeights: [1] }) }],
  ['no answer comes', { script: () => new Promise(() => {}) }],
])('when %s the estimate stands, and neither window nor page file is left', async (_, answers) => {
  // Must come before the layout starts, or the time limit would run on the real clock.
  vi.useFakeTimers()
  const windows = provideFakeWindows(answers)
  let mostOpen = 0
  windows.onCreated(() => {
    mostOpen = Math.max(mostOpen, windows.list().length)
  })
  const folder = createTemporaryFolder()
  // Nine tables are more than the four windows open at once, so some have to wait for their turn.
  const layout = layOut(Array(9).fill(buildTable(23)), folder)
  await vi.advanceTimersByTimeAsync(30_000)

  expect((await layout).diagnostics.pageRowCounts).toEqual(Array(9).fill([22, 1]).flat())
  expect([windows.list(), readdirSync(join(folder, 'print-pages')), mostOpen]).toEqual([[], [], 4])
})

test('what would end the browser is refused before a window opens', async () => {
  const windows = provideFakeWindows()
  // 180 rows of 100,000 characters with three bytes each make 54,000,000 bytes, above the limit of
  // 52,428,800.
  const table = buildTable(Array(180).fill('长'.repeat(100_000)))
  await expect(layOut([table])).rejects.toThrow('打印内容过多，请缩小打印范围后重试')
  expect(windows.created).toEqual([])
})
