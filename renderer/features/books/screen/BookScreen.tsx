/*
 * Shows one book as a page of filters, buttons and rows, with a full-screen dialog over the same
 * rows. The outer component keys the inner one by ledger, period and presets, so a change in these
 * remounts it with a new session, while the ref it passes down outlives the remount. Filters,
 * answer and messages live in the session's store, from which the page, the dialog and the output
 * buttons all draw. Rows lead to other tabs through `ways`, which closes the full-screen view
 * first.
 */
import { type RefObject, useContext, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { useLoadWhenShown } from '../../../state/requests/useLoadWhenShown.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { openVoucher } from '../../../state/workspace/openVoucher.ts'
import { useUIStore } from '../../../state/workspace/uiStore.ts'
import { WorkspaceTab } from '../../../state/workspace/workspaceTab.ts'
import {
  Button,
  DialogPanel,
  MessageLine,
  Page,
  PageHead,
  Root,
  useOutcome,
  useToday,
} from '../../../ui/index.ts'
import { BookFilterForm } from './BookFilterForm.tsx'
import { BookRows } from './BookRows.tsx'
import type { Book, BookPageProps, BookRow, BookWays } from './book.ts'
import { toQueryPresets, toReturnPresets } from './bookFilters.ts'
import { type BookOutput, sendBook } from './bookOutput.ts'
import { createBookSession } from './bookSession.ts'

type BookScreenProps<Row extends BookRow> = BookPageProps & { book: Book<Row> }

/** What a tab keeps when its screen begins afresh. */
interface TabMemory {
  lastSubjectCode: string
  /** The request that has had its full-screen view. Later ledgers and months begin on the page. */
  previewedRequest: number | null
}

const OUTPUT_LABELS: Record<BookOutput, string> = { print: '打印预览', xlsx: '导出 Excel', pdf: '导出 PDF' }

/** The screen of every book. Another ledger, another period or new presets begin it afresh. */
export function BookScreen<Row extends BookRow>(props: BookScreenProps<Row>) {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const period = useLedgerStore((state) => state.currentLedger?.current_period)
  const memory = useRef<TabMemory>({ lastSubjectCode: '', previewedRequest: null })
  // The key below is built from what remains, so a change of `isActive` alone keeps the session
  // with its filters and answer.
  const { book: _book, isActive: _isActive, ...params } = props
  // As JSON the presets are compared by value: a new props object with equal contents keeps the
  // key. A new `queryRequestKey` alone changes it, so the same presets asked for again do begin
  // afresh.
  return <OpenBook key={JSON.stringify([ledgerId, period, params])} {...props} memory={memory} />
}

function OpenBook<Row extends BookRow>({
  book,
  title,
  componentType,
  memory,
  ...params
}: BookScreenProps<Row> & { memory: RefObject<TabMemory> }) {
  const [session] = useState(() => createBookSession(book, params))
  const { store } = session
  const { filters, lists, answer, pending, isFullScreen, message } = useStore(store)
  const output = useSingleAction<BookOutput>()
  const beginAction = useOutcome((told) => store.setState({ message: told }))
  const tabId = useContext(WorkspaceTab)
  const { openTab } = useUIStore.getState()

  const today = useToday()
  // With the page left open from 18 to 19 March, an untouched end date moves on to the 19th, while
  // a start date changed by hand stays as it is.
  useEffect(() => session.renewDates(today), [session, today])
  useLoadWhenShown(session, () => {
    const { presetOpenPreview = false, queryRequestKey = 0 } = params
    const { lastSubjectCode, previewedRequest } = memory.current
    // The old key was taken out first, since the comparison below needs it. With key 5 the first
    // start finds null and may open full screen; a remount for another ledger finds 5 and stays on
    // the page.
    memory.current.previewedRequest = queryRequestKey
    return session.start(lastSubjectCode, presetOpenPreview && queryRequestKey !== previewedRequest)
  })
  useEffect(() => {
    // An empty code is passed over, so a failed load of the lists, which clears the choice, does
    // not wipe out the remembered subject.
    if (filters.subjectCode) memory.current.lastSubjectCode = filters.subjectCode
  }, [filters.subjectCode, memory])

  const ways: BookWays = {
    openBook(tab, presets) {
      const ownTab = tabId && { id: tabId, title, componentType, params: toReturnPresets(filters) }
      // Only a row followed from the full-screen view carries a way back: the next book opens this
      // tab again when its own full-screen view is closed.
      const wayBack = isFullScreen && ownTab ? { returnTabOnPreviewClose: ownTab } : {}
      store.setState({ isFullScreen: false })
      // Later spreads win, so the presets of the row override the dates and vouchers carried over.
      // `isFullScreen` is still the value of this render, although the store has just been told to
      // close the view.
      openTab({
        ...tab,
        params: { ...toQueryPresets(session.getRowFilters(), isFullScreen), ...presets, ...wayBack },
      })
    },
    // The call inside reaches the imported function, not this method, because a method of an
    // object literal puts no name in scope.
    openVoucher(voucherId) {
      store.setState({ isFullScreen: false })
      openVoucher(voucherId)
    },
  }

  // The button and the dialog's own closing both come here, and so reopen the book that led to
  // this one. Following a row does not: `ways` clears the flag itself, and the return tab stays
  // out of it.
  function closeFullScreen() {
    store.setState({ isFullScreen: false })
    if (params.returnTabOnPreviewClose) openTab(params.returnTabOnPreviewClose)
  }

  function send(name: BookOutput) {
    const ledger = session.findLedger()
    const action = `${book.title}${name === 'print' ? '打印' : '导出'}`
    return sendBook(session, name, beginAction(ledger ? { ledger } : null, action))
  }

  // Disabled while a query runs, as the rows on hand may answer earlier filters, and while there
  // are no rows; a missing answer counts as none.
  const outputButton = (name: BookOutput) => (
    <Button
      key={name}
      disabled={pending !== '' || !answer?.rows.length}
      busy={output.running === name}
      onClick={() => output.run(name, () => send(name))}
    >
      {OUTPUT_LABELS[name]}
    </Button>
  )
  const { fullScreenPrinting } = book
  const note = (
    <>
      {book.note}
      {fullScreenPrinting && <span className="block">{fullScreenPrinting.hint}</span>}
    </>
  )
  return (
    <Page className="gap-2!">
      <PageHead title={book.title} note={note} />
      <BookFilterForm
        session={session}
        outputButtons={(['print', 'xlsx', 'pdf'] as const).map(outputButton)}
      />
      {book.describeChoice && (
        <p className="shrink-0 truncate text-muted">{book.describeChoice(filters, lists)}</p>
      )}
      <BookRows session={session} ways={ways} />
      <MessageLine message={isFullScreen ? null : message} className="shrink-0" />
      <Root open={isFullScreen} onOpenChange={(open) => open || closeFullScreen()}>
        <DialogPanel
          size="full"
          title={book.title}
          description={
            <>
              {fullScreenPrinting && <span className="sr-only">{fullScreenPrinting.description}</span>}
              {answer?.heading.conditions}
            </>
          }
          actions={
            <>
              {fullScreenPrinting && outputButton('print')}
              <Button onClick={closeFullScreen}>关闭</Button>
            </>
          }
          footer={message && <MessageLine message={message} className="flex-1" />}
        >
          <BookRows session={session} ways={ways} />
        </DialogPanel>
      </Root>
    </Page>
  )
}
