/*
 * Lets the browser lay out tables in off-screen windows and cuts pages by the row heights it
 * reports. Up to four workers draw tables from one shared queue, open a window for each, run the
 * measuring script and close the window again. A failure costs just the table concerned, and the
 * time limit ends the whole run with what has been measured by then. Callers keep their estimate
 * for tables absent from the map.
 */
import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { OFF_SCREEN, openPageWindow } from '../pageWindow.ts'
import { PAPER_MM } from '../printSettings.ts'
import type { PagedTable } from './layoutResult.ts'
import { buildTableMeasurementHtml, MEASURING_SCRIPT, type TableMeasures } from './measuringPage.ts'
import { groupRowsByHeight, type TableRowGroups } from './rowGroups.ts'

/** For all tables together, the browser's start included. */
const TIME_LIMIT_MS = 30_000
const WINDOWS_AT_ONCE = 4
const MEASURING_WINDOW = {
  width: 1440,
  height: 1200,
  ...OFF_SCREEN,
  show: true,
  focusable: false,
  bridge: 'none',
} as const

/** The page breaks by the real heights of the rows. A table that could not be measured in time is left out. */
export async function measureTables(
  runtime: UserData,
  tables: readonly PagedTable[],
  settings: PrintPreviewSettings,
): Promise<Map<PagedTable, TableRowGroups>> {
  const measured = new Map<PagedTable, TableRowGroups>()
  // One iterator shared by all workers: whoever is free takes the next table, and none is measured
  // twice.
  const waiting = tables.values()
  const limit = new AbortController()
  async function measureInTurn(): Promise<void> {
    for (const table of waiting) {
      if (limit.signal.aborted) return
      // Both outcomes are handled here, so a failed table neither stops its worker nor rejects the
      // Promise.all below.
      await measureTableRowGroups(runtime, table, settings, limit.signal).then(
        (groups) => measured.set(table, groups),
        () => {
          // The estimate stands.
        },
      )
    }
  }

  const { promise: timeIsUp, resolve } = Promise.withResolvers<void>()
  const timer = setTimeout(resolve, TIME_LIMIT_MS)
  await Promise.race([Promise.all(Array.from({ length: WINDOWS_AT_ONCE }, measureInTurn)), timeIsUp])
  clearTimeout(timer)
  // Closes the windows that are still open and keeps the workers from taking further tables.
  limit.abort()
  return measured
}

async function measureTableRowGroups(
  runtime: UserData,
  table: PagedTable,
  settings: PrintPreviewSettings,
  signal: AbortSignal,
): Promise<TableRowGroups> {
  const window = await openPageWindow(
    runtime,
    MEASURING_WINDOW,
    buildTableMeasurementHtml(table, settings),
    (opened) => {
      // A window may be created just after the time ran out, when the abort event has already
      // passed. Throwing here makes openPageWindow destroy it.
      signal.throwIfAborted()
      const destroy = () => opened.destroy()
      signal.addEventListener('abort', destroy)
      opened.onceClosed(() => signal.removeEventListener('abort', destroy))
    },
  )
  try {
    const { sheetWidth, frameHeight, rowHeights } =
      await window.contents.runScript<TableMeasures>(MEASURING_SCRIPT)
    // Heights are matched to rows by position, so a different count would put the breaks in the
    // wrong places.
    if (rowHeights.length !== table.segment.rows.length) throw new Error('The page shows other rows')
    const paper = PAPER_MM[settings.orientation]
    // A fraction of a pixel too much is enough to push a row onto a further sheet.
    const sheetHeight = Math.floor((sheetWidth * paper.height) / paper.width)
    return groupRowsByHeight(table.segment.rows, rowHeights, sheetHeight - frameHeight)
  } finally {
    window.destroy()
  }
}
