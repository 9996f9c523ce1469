/*
 * Lays out the search for stored statements: the filters, the table, a message line and, over
 * them, the detail of one statement. One hook holds the list with its filters and selection; a
 * second takes that list and the ledger's id and runs the actions. The parts of the page are
 * handed these objects whole, so they work on the same selection.
 */
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { Checkbox, MessageLine, Notice, useToday } from '../../ui/index.ts'
import { OutputButtons } from './OutputButtons.tsx'
import { FadingHeadPage } from './query/FadingHeadPage.tsx'
import { SnapshotButtons } from './query/SnapshotButtons.tsx'
import { SnapshotFilterFields } from './query/SnapshotFilterFields.tsx'
import { SnapshotTable } from './query/SnapshotTable.tsx'
import { useSnapshotActions } from './query/useSnapshotActions.ts'
import { useSnapshotList } from './query/useSnapshotList.ts'
import { ReportDetailDialog } from './ReportDetailDialog.tsx'

/** Finds the stored statements of the current ledger, and shows, exports, prints and deletes them. */
export function ReportQuery() {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  // Each ledger gets a screen of its own: an answer for the one before finds nobody to show it.
  return <LedgerReports key={ledgerId} ledgerId={ledgerId} />
}

function LedgerReports({ ledgerId }: { ledgerId?: number }) {
  const today = useToday()
  // The list has to come first, because the actions are built on it.
  const list = useSnapshotList(today)
  const actions = useSnapshotActions(ledgerId, list)
  // The statement and the open flag are kept apart. Closing the dialog clears only the flag, so
  // the dialog stays mounted with its statement and is closed through its open property.
  const { detail, isDetailOpen } = list.selection

  // The message of an action stands in one place at a time: in the dialog's footer while that is
  // open, as the dialog lies over the page, and otherwise below the table. The dialog's buttons
  // pass a list of one id to the preview and export actions. The checkbox for last year's amounts
  // appears only when the list has render options for it to act on.
  return (
    <FadingHeadPage
      title="报表查询"
      note="已生成报表清单支持多选筛选。双击清单行，或先单击选中再点击“查询详情”均可查看报表内容。"
      buttons={<SnapshotButtons list={list} actions={actions} />}
    >
      <SnapshotFilterFields list={list} today={today} />
      <SnapshotTable list={list} actions={actions} />
      <div className="flex shrink-0 items-start justify-between gap-4">
        <MessageLine className="wrap-anywhere" message={isDetailOpen ? null : actions.message} />
        {list.renderOptions && (
          <Checkbox
            className="shrink-0"
            checked={list.showCashflowPreviousAmount}
            onCheckedChange={list.setShowCashflowPreviousAmount}
          >
            显示上年金额
          </Checkbox>
        )}
      </div>
      <Notice tone="neutral" className="shrink-0">
        双击清单行，或单击选中后点击“查询详情”，将在悬浮交互框中显示完整报表。
      </Notice>
      {detail && (
        <ReportDetailDialog
          open={isDetailOpen}
          subtitle="双击清单进入的完整报表悬浮查看框"
          detail={detail}
          renderOptions={list.renderOptions}
          actions={
            <OutputButtons
              count={1}
              exportingFormat={actions.exportingFormat}
              onPreview={() => actions.preview([detail.id])}
              onExport={(format) => actions.exportAs([detail.id], format)}
            />
          }
          footer={<MessageLine className="-my-2 flex-1 wrap-anywhere" message={actions.message} />}
          onClose={() => list.setSelection((last) => ({ ...last, isDetailOpen: false }))}
        />
      )}
    </FadingHeadPage>
  )
}
