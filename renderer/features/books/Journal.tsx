/*
 * Defines the book that lists single voucher entries over a range of dates and subjects. It shares
 * its voucher and amount columns and its row menu with the detail books, and adds the subject of
 * the entry.
 */
import type { JournalRow } from '../../../shared/contracts/requests/book.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { MOVEMENT_COLUMNS, VOUCHER_COLUMNS, voucherMenu } from './entryRows.ts'
import { SubjectRange } from './SubjectRange.tsx'
import { BookScreen } from './screen/BookScreen.tsx'
import { type Book, type BookPageProps, type BookRow, describeRange } from './screen/book.ts'
import { textColumn } from './screen/bookColumns.ts'

export function Journal(props: BookPageProps) {
  return <BookScreen {...props} book={BOOK} />
}

/**
 * On screen the summary stands before the subject, as VOUCHER_COLUMNS ends with it; printOrder
 * names the same seven columns with the subject moved ahead of the summary.
 */
const BOOK: Book<JournalRow & BookRow> = {
  type: 'journal',
  title: '序时账',
  note: '支持按日期范围、科目范围和未记账口径查询序时账。右键明细行可直接查询凭证。',
  columns: [
    ...VOUCHER_COLUMNS,
    textColumn('subject_code', '科目编码', (row) => row.subject_code, { width: 96 }),
    textColumn('subject_name', '科目名称', (row) => row.subject_name, { width: '17%' }),
    ...MOVEMENT_COLUMNS,
  ],
  printOrder: [
    'voucher_date',
    'voucher_number',
    'subject_code',
    'subject_name',
    'summary',
    'debit',
    'credit',
  ],
  fallbacks: { lists: '加载科目失败', query: '加载序时账失败' },
  Choices: SubjectRange,
  rowMenu: voucherMenu,

  async read(query, { subjectCodeStart, subjectCodeEnd }) {
    const rows = await bridge.api.book.journal({ ...query, subjectCodeStart, subjectCodeEnd })
    // A voucher has several entries, so the entry id serves as the key, not the voucher id.
    return { rows: rows.map((row) => ({ ...row, key: String(row.entry_id) })), heading: describeRange(query) }
  },
}
