import { createStore } from 'zustand/vanilla'
import type { LedgerRow } from '../../../../shared/contracts/requests/ledger.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { createLatestRequest } from '../../../state/requests/latestRequest.ts'
import type { BookQueryPresetParams } from '../../../state/workspace/tabParams.ts'
import { failureMessage, type Message } from '../../../ui/index.ts'
import type { Book, BookAnswer, BookRow } from './book.ts'
import {
  type BookDates,
  type BookFilters,
  findMissingDate,
  getYearToDate,
  readPresets,
} from './bookFilters.ts'
import { type BookLists, loadBookLists, NO_LISTS } from './bookLists.ts'

export interface BookState<Row> {
  filters: BookFilters
  lists: BookLists
  answer: BookAnswer<Row> | null
  /** The dates that the answer was read for. */
  answeredDates: BookDates | null
  /** Counts the answers: each is read from its beginning. */
  answerCount: number
  /** What is being asked, as text; empty while nothing is. */
  pending: string
  pickedKey: string | null
  isFullScreen: boolean
  message: Message | null
}

export type BookSession<Row extends BookRow> = ReturnType<typeof createBookSession<Row>>

/**
 * What an open book knows and does, for one ledger, period and set of presets. When one of them changes the screen
 * takes a new session, so that a late answer lands where nobody looks.
 */
export function createBookSession<Row extends BookRow>(book: Book<Row>, params: BookQueryPresetParams) {
  const ledgerId = useLedgerStore.getState().currentLedger?.id
  const presets = readPresets(params)
  const store = createStore<BookState<Row>>(() => ({
    filters: presets,
    lists: NO_LISTS,
    answer: null,
    answeredDates: null,
    answerCount: 0,
    pending: '',
    pickedKey: null,
    isFullScreen: false,
    message: null,
  }))
  const beginQuery = createLatestRequest()
  let usual = getYearToDate(new Date())

  function findLedger(): LedgerRow | undefined {
    const ledger = useLedgerStore.getState().currentLedger
    return ledger && ledger.id === ledgerId ? ledger : undefined
  }

  function setFilters(changes: Partial<BookFilters>): void {
    store.setState(({ filters }) => ({ filters: { ...filters, ...changes } }))
  }

  /** An end that nobody has changed is today's, and such a start goes with it. */
  function renewDates(today: Date): void {
    const { startDate, endDate } = store.getState().filters
    const renewed = getYearToDate(today)
    if (endDate === usual.endDate)
      setFilters(startDate === usual.startDate ? renewed : { endDate: renewed.endDate })
    usual = renewed
  }

  /** What a row leads on with: the dates that it was read for, unless others have been chosen since. */
  function getRowFilters(): BookFilters {
    const { filters, answeredDates } = store.getState()
    const isUsual = filters.startDate === usual.startDate && filters.endDate === usual.endDate
    return isUsual || findMissingDate(filters) ? { ...filters, ...answeredDates } : filters
  }

  /** Loads the lists, and queries when the tab was opened for that. */
  async function start(earlierSubjectCode: string, opensFullScreen: boolean): Promise<void> {
    if (ledgerId === undefined || !bridge.isDesktop) return
    try {
      const lists = await loadBookLists(ledgerId, book.loadsItems)
      store.setState({ lists })
      setFilters(book.choose?.(lists, presets, earlierSubjectCode) ?? {})
    } catch (error) {
      setFilters({ subjectCode: '', auxiliaryItemId: null })
      store.setState({ message: failureMessage(error, book.fallbacks.lists) })
      return
    }
    const isComplete = !book.findMissingChoice?.(store.getState().filters)
    if (params.autoQuery && isComplete && findLedger()) await executeQuery(opensFullScreen)
  }

  async function executeQuery(opensFullScreen = false): Promise<void> {
    const { filters, pending: asked } = store.getState()
    const pending = JSON.stringify([filters, opensFullScreen])
    // The second click of a double click asks for nothing new.
    if (pending === asked) return
    const counts = beginQuery()
    store.setState({ pending, message: null })
    let outcome: Partial<BookState<Row>>
    try {
      const { startDate, endDate } = filters
      const answer = await readBook(filters)
      outcome = { answer, answeredDates: { startDate, endDate }, isFullScreen: opensFullScreen }
    } catch (error) {
      outcome = { answer: null, message: failureMessage(error, book.fallbacks.query) }
    }
    if (!counts()) return
    store.setState(({ answerCount }) => ({
      ...outcome,
      answerCount: answerCount + 1,
      pending: '',
      pickedKey: null,
    }))
  }

  function readBook(filters: BookFilters): Promise<BookAnswer<Row>> {
    const ledger = findLedger()
    if (!ledger) throw new Error('请先选择账套')
    if (!bridge.isDesktop) throw new Error('浏览器预览模式不支持账簿查询')
    const missing = findMissingDate(filters) ?? book.findMissingChoice?.(filters)
    if (missing) throw new Error(missing)
    const { startDate, endDate, includeUnpostedVouchers } = filters
    return book.read({ ledgerId: ledger.id, startDate, endDate, includeUnpostedVouchers }, filters, ledger)
  }

  return { book, store, findLedger, setFilters, renewDates, getRowFilters, start, executeQuery }
}
