import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { amountColumn, amountText, type Column, DataTable } from '../../../ui/index.ts'
import type { BookRow, BookWays } from './book.ts'
import type { AmountColumn, BookColumn } from './bookColumns.ts'
import type { BookSession } from './bookSession.ts'

const INDENT_PX = 18
/** This leaves room for the bold digits of a total. */
const DIGIT_PX = 8.4
const CELL_PADDING_PX = 20
const WIDEST_CODE_PX = 200

/** The table of a book, on its page and in its full-screen view. */
export function BookRows<Row extends BookRow>({
  session,
  ways,
}: {
  session: BookSession<Row>
  ways: BookWays
}) {
  const { book, store } = session
  const { answer, answerCount, lists, pending, pickedKey } = useStore(store)
  const [totalDigitPx] = useState(measureTotalDigit)
  const columns = useMemo(
    () => book.columns.map((column) => toScreenColumn(column, answer?.rows ?? [], totalDigitPx)),
    [book, answer, totalDigitPx],
  )
  return (
    <DataTable
      key={answerCount}
      aria-label={book.title}
      columns={columns}
      rows={answer?.rows ?? []}
      rowKey={(row) => row.key}
      rowTone={({ rowType }) => (rowType === 'subtotal' || rowType === 'total' ? rowType : 'plain')}
      pickedKey={pickedKey}
      onPick={(row) => store.setState({ pickedKey: row.key })}
      rowMenu={(row) => book.rowMenu(row, ways, lists)}
      loading={pending !== ''}
      shrinks
    />
  )
}

/** Some fonts have wider bold digits than most. */
function measureTotalDigit(): number {
  const sample = document.createElement('span')
  sample.className = 'font-semibold'
  document.body.append(sample)
  const measure = (text: string) => {
    sample.textContent = text
    return sample.getBoundingClientRect().width
  }
  // A separator counts as half a digit, and no amount has more of them to its digits than "0.00".
  const digitPx = Math.max(DIGIT_PX, measure('0'), measure('0.00') / 3.5)
  sample.remove()
  return digitPx
}

function toScreenColumn<Row>(
  column: BookColumn<Row>,
  rows: readonly Row[],
  totalDigitPx: number,
): Column<Row> {
  const { key, label, align, width } = column
  if ('cents' in column) {
    return amountColumn(key, label, column.cents, {
      width: fitAmounts(column, rows, totalDigitPx),
      grouped: column.grouped,
    })
  }
  const { text, blank, level } = column
  const indented = (row: Row) => (
    <span style={{ marginLeft: Math.max(0, (level?.(row) ?? 1) - 1) * INDENT_PX }}>{text(row)}</span>
  )
  return {
    key,
    title: label,
    align,
    width: typeof width === 'number' ? fitTexts(width, rows, text) : width,
    render: level ? indented : (row) => text(row) || blank,
    fullText: align === 'left' ? text : undefined,
  }
}

/** Dates, numbers and codes: narrow enough for the smallest window, wider where a ledger has long ones. */
function fitTexts<Row>(width: number, rows: readonly Row[], text: (row: Row) => string): number {
  const longest = rows.reduce((most, row) => Math.max(most, text(row).length), 0)
  return Math.max(width, Math.min(WIDEST_CODE_PX, Math.ceil(longest * DIGIT_PX) + CELL_PADDING_PX))
}

/** An amount is never cut short: its column grows with the largest one. */
function fitAmounts<Row>(
  { cents, grouped, width }: AmountColumn<Row>,
  rows: readonly Row[],
  digitPx: number,
): number {
  const largest = rows.reduce((most, row) => Math.max(most, cents(row)), 0)
  const text = amountText(largest, { grouped })
  const digits = text.replace(/\D/g, '').length
  return Math.max(width, Math.ceil((digits + (text.length - digits) / 2) * digitPx) + CELL_PADDING_PX)
}
