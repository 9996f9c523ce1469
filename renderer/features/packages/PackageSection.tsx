/*
 * Shows the newest records of one kind in a panel, and all of them in a dialog on demand. Cards
 * are built once per render from the rows and used in both places, so they behave alike. The
 * section itself keeps whether the dialog is open and which detail is shown; lists, message and
 * button props come from the shared packages object.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import {
  BusyState,
  Button,
  classes,
  DialogPanel,
  EmptyState,
  type Message,
  MessageLine,
  Panel,
  Root,
  rescueFocus,
} from '../../ui/index.ts'
import type { CardProps } from './PackageCards.tsx'
import { PackageDetailDialog } from './PackageDetailDialog.tsx'
import { listNewestVersions } from './packageLists.ts'
import type { PackageDetail } from './packageTexts.ts'
import type { Packages } from './usePackages.ts'

/**
 * With three records the panel shows two and offers the button for the rest; with two there is no
 * such button.
 */
const SHOWN_RECORDS = 2

export interface PackageSectionProps<Row> {
  texts: Record<'title' | 'empty' | 'browserNote', string> & { note?: string }
  /** The newest record comes first. */
  rows: Row[]
  /** Tells what a record is a version of. */
  versionKey?: (row: Row) => string
  packages: Packages
  renderCard: (row: Row, card: CardProps) => ReactNode
}

/** The newest records of one kind, and the dialog with all of them. */
export function PackageSection<Row>({
  texts,
  rows,
  versionKey = () => '',
  packages,
  renderCard,
}: PackageSectionProps<Row>) {
  // The message goes to the footer of the dialog with all records; in the panel it isn't repeated.
  const { isLoading, message, buttonFor } = packages
  const [isBrowsing, setBrowsing] = useState(false)
  const [detail, setDetail] = useState<PackageDetail | null>(null)
  // Tied to the panel's cards just while the dialog with all records is closed, so focus isn't
  // sent to a button lying beneath it.
  const cardArea = useRef<HTMLDivElement>(null)
  const lastCount = useRef(rows.length)
  // A deleted record takes the pressed button with it: the first card gets the focus.
  useEffect(() => {
    // Compares with the count of the last run: going from 3 to 2 rescues the focus, going from 2
    // to 3 doesn't.
    if (rows.length < lastCount.current) rescueFocus(cardArea.current?.querySelector('button'))
    lastCount.current = rows.length
  }, [rows.length])

  // Without a versionKey all rows share the key '', so they are versions of one thing and one
  // record is the newest. Archives go by year: of 2025, 2025 and 2024 the first and the third are
  // protected. The rows are found again by identity, so the list must hold the same objects and no
  // copies.
  const newest = listNewestVersions(rows, versionKey)
  const cards = rows.map((row) =>
    renderCard(row, { isNewest: newest.includes(row), buttonFor, onShowDetail: setDetail }),
  )
  const count = <span className="text-note text-muted">{rows.length} 条记录</span>
  // Rendered in one of two places: inside the Root of the dialog with all records while that is
  // open, so that it is nested there, and otherwise beside it.
  const detailDialog = <PackageDetailDialog detail={detail} onClose={() => setDetail(null)} />

  return (
    <Panel
      className="flex min-w-0 flex-col"
      title={texts.title}
      actions={
        <div className="-my-1.5 flex h-8 items-center gap-2">
          {rows.length > SHOWN_RECORDS && <Button onClick={() => setBrowsing(true)}>查看更多</Button>}
          {count}
        </div>
      }
    >
      {texts.note && <p className="mb-3 text-note text-muted">{texts.note}</p>}
      <div ref={isBrowsing ? undefined : cardArea}>
        {isLoading ? (
          <BusyState />
        ) : (
          <CardList cards={cards.slice(0, SHOWN_RECORDS)} empty={texts.empty} className="max-h-[56vh]" />
        )}
      </div>
      <Root open={isBrowsing} onOpenChange={setBrowsing}>
        <DialogPanel
          title={`${texts.title}全部记录`}
          description={texts.browserNote}
          size="large"
          className="w-[840px]!"
          actions={<Button onClick={() => setBrowsing(false)}>关闭</Button>}
          footer={<BrowserFooter message={message}>{count}</BrowserFooter>}
        >
          <CardList cards={cards} empty={texts.empty} className="grid-cols-2" />
        </DialogPanel>
        {isBrowsing && detailDialog}
      </Root>
      {!isBrowsing && detailDialog}
    </Panel>
  )
}

/**
 * The caller's class decides the layout: a limited height in the panel, two columns in the dialog.
 */
function CardList({ cards, empty, className }: { cards: ReactNode[]; empty: string; className: string }) {
  if (cards.length === 0) return <EmptyState>{empty}</EmptyState>
  return <ul className={classes('grid gap-2 overflow-y-auto', className)}>{cards}</ul>
}

/** The screen's own message line lies under the dialog. */
function BrowserFooter({ message, children }: { message: Message | null; children: ReactNode }) {
  return (
    <div className="flex w-full items-baseline justify-between gap-4">
      <MessageLine className="min-w-0 wrap-anywhere" message={message} />
      <div className="shrink-0">{children}</div>
    </div>
  )
}
