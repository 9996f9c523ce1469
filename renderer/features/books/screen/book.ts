import type { ComponentType } from 'react'
import type { BookQuery, BookTable, BookType } from '../../../../shared/contracts/requests/book.ts'
import type { LedgerRow } from '../../../../shared/contracts/requests/ledger.ts'
import type { TableRow } from '../../../../shared/contracts/table.ts'
import type { BookQueryPresetParams } from '../../../state/workspace/tabParams.ts'
import type { TabDescriptor, WorkspacePageProps } from '../../../state/workspace/tabs.ts'
import type { MenuItem } from '../../../ui/index.ts'
import type { BookColumn } from './bookColumns.ts'
import type { BookFilters } from './bookFilters.ts'
import type { BookLists } from './bookLists.ts'

export type BookPageProps = WorkspacePageProps & BookQueryPresetParams

/** What tells one book from the others. `BookScreen` does the rest. */
export interface Book<Row extends BookRow> {
  type: BookType
  title: string
  note: string
  columns: BookColumn<Row>[]
  /** The keys of the columns, where paper shows them in another order. */
  printOrder?: string[]
  /** Whether the filters or the menu need the ledger's auxiliary items, beside its subjects. */
  loadsItems?: true
  /** For failures that bring no words of their own. */
  fallbacks: { lists: string; query: string }
  /** The book's own row of filters. */
  Choices: ComponentType<ChoicesProps>
  /** For a book that follows one subject: what it begins with once the lists are there. */
  choose?(lists: BookLists, presets: BookFilters, earlierSubjectCode: string): Partial<BookFilters>
  /** What the user must still choose before the book can be read. */
  findMissingChoice?(filters: BookFilters): string | undefined
  /** The line above the table. */
  describeChoice?(filters: BookFilters, lists: BookLists): string
  read(query: BookQuery, filters: BookFilters, ledger: LedgerRow): Promise<BookAnswer<Row>>
  rowMenu(row: Row, ways: BookWays, lists: BookLists): MenuItem[]
  /** Offers "本月" and "显示无余额科目". */
  hasBalanceFilters?: true
  /** Lets the full-screen view print; the texts say so on the page and to screen readers. */
  fullScreenPrinting?: { hint: string; description: string }
}

export interface BookRow {
  key: string
  rowType?: TableRow['rowType']
}

/** The rows together with the words that head them, so that a filter changed later cannot mislabel them. */
export interface BookAnswer<Row> {
  rows: Row[]
  heading: BookHeading
}

export interface BookHeading
  extends Pick<BookTable, 'subtitle' | 'periodLabel' | 'subjectLabel' | 'titleMetaLines'> {
  /** This line stands below the title of the full-screen view. */
  conditions: string
}

export interface ChoicesProps {
  filters: BookFilters
  lists: BookLists
  onChange(changes: Partial<BookFilters>): void
}

/** Where a row can lead. */
export interface BookWays {
  openBook(tab: TabDescriptor, presets: BookQueryPresetParams): void
  openVoucher(voucherId: number): void
}

/** The heading of a book that names nothing but its dates. */
export function describeRange({ startDate, endDate }: BookQuery) {
  const periodLabel = `${startDate} 至 ${endDate}`
  return { subtitle: `${startDate}至${endDate}`, periodLabel, conditions: periodLabel }
}
