/*
 * Turns the answer of a book session into a table of cells and hands it to the export or to the
 * print preview. Both go through the same builder and differ in their columns and in what they do
 * with the table. Rows and labels come from the stored answer, not from the current filters, so
 * the output matches what is on the screen.
 */
import type { LegacyIpcResult } from '../../../../shared/contracts/reply.ts'
import type { BookExportFormat, BookTable } from '../../../../shared/contracts/requests/book.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { isCancelled, succeeded } from '../../../state/requests/replies.ts'
import { holdWindowFor } from '../../../state/workspace/editNotices.ts'
import { failureMessage, type Message, prepareAndOpenPrintPreview } from '../../../ui/index.ts'
import type { BookRow } from './book.ts'
import { type BookColumn, toTableCell } from './bookColumns.ts'
import type { BookSession } from './bookSession.ts'

export type BookOutput = BookExportFormat | 'print'

/** From here on, handing the rows over holds the page long enough to be felt. */
const MANY_ROWS = 2000

/** 导出 Excel, 导出 PDF, 打印预览. Only a failure leaves a message. */
export async function sendBook<Row extends BookRow>(
  session: BookSession<Row>,
  output: BookOutput,
  tell: (failure: Message) => void,
): Promise<void> {
  const { store } = session
  const fallback = output === 'print' ? '打开打印预览失败' : '导出账簿失败'
  const rowCount = store.getState().answer?.rows.length ?? 0
  // Kept in a variable because the end of the function compares by identity: only this very
  // message is cleared, not one that replaced it.
  const waiting = { tone: 'neutral', text: `正在处理 ${rowCount} 行账簿数据，请稍候…` } as const
  store.setState({ message: rowCount > MANY_ROWS ? waiting : null })
  if (rowCount > MANY_ROWS) await nextPaint()
  try {
    // The table is built inside the `try`, so an error thrown before any request, such as for a
    // missing ledger, is told like a failed reply.
    await succeeded<LegacyIpcResult>(output === 'print' ? printBook(session) : exportBook(session, output))
  } catch (failure) {
    // A cancelled output gives no message and falls through, so that the waiting text is still
    // cleared.
    if (!isCancelled(failure)) return tell(failureMessage(failure, fallback))
  }
  // A query may have had something to say meanwhile.
  if (store.getState().message === waiting) store.setState({ message: null })
}

function exportBook<Row extends BookRow>(session: BookSession<Row>, format: BookExportFormat) {
  if (!bridge.isDesktop) throw new Error('浏览器预览模式不支持导出')
  const table = buildBookTable(session, session.book.columns)
  if (table.rows.length === 0) throw new Error('当前没有可导出的账簿数据')
  return holdWindowFor(`导出${table.title}`, bridge.api.book.export({ ...table, format }))
}

function printBook<Row extends BookRow>(session: BookSession<Row>) {
  const { columns, printOrder } = session.book
  // Columns that the print order doesn't name are left off the paper: of a, b and c, the order c,
  // a prints c and then a.
  const ordered = printOrder?.flatMap((key) => columns.filter((column) => column.key === key))
  const table = buildBookTable(session, ordered ?? columns)
  if (table.rows.length === 0) throw new Error('当前没有可打印的账簿数据')
  return prepareAndOpenPrintPreview({ type: 'book', ...table })
}

/**
 * Without an answer the table has no rows, which both callers turn into an error of their own.
 */
function buildBookTable<Row extends BookRow>(
  { book, store, findLedger }: BookSession<Row>,
  columns: BookColumn<Row>[],
): BookTable {
  const ledger = findLedger()
  if (!ledger) throw new Error('请先选择账套')
  const { heading, rows = [] } = store.getState().answer ?? {}
  const { conditions: _, ...labels } = heading ?? {}
  return {
    ledgerId: ledger.id,
    ledgerName: ledger.name,
    bookType: book.type,
    title: book.title,
    ...labels,
    columns: columns.map(({ key, label, align }) => ({ key, label, align })),
    rows: rows.map((row) => ({
      key: row.key,
      ...(row.rowType && { rowType: row.rowType }),
      cells: columns.map((column) => toTableCell(column, row)),
    })),
  }
}

/**
 * The frame callback runs before the browser paints, so the timeout inside it is what lets the
 * waiting message appear before the heavy work begins.
 */
function nextPaint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
}
