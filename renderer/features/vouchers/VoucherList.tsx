/*
 * Shows the vouchers of the period under status tabs and connects the list's parts to one store.
 * The screen object from useListScreen carries that store; commands, dialogs and printing receive
 * the screen, change the store, and the subscription here renders the outcome. Rows are held once,
 * unfiltered, and both the visible rows and the tab counts are derived from them. The two dialogs
 * stay rendered and take their form, message and progress from the same state.
 */
import { useCallback, useMemo } from 'react'
import { useStore } from 'zustand'
import type { VoucherSummaryRow } from '../../../shared/contracts/requests/voucher.ts'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import type { WorkspacePageProps } from '../../state/workspace/tabs.ts'
import { Page, TabStrip } from '../../ui/index.ts'
import { closeReverseBookkeepDialog, submitReverseBookkeep } from './list/changes.ts'
import { openVoucherForEdit, runCommand } from './list/commands.ts'
import { ListButtons } from './list/ListButtons.tsx'
import { ListHead, useHeadFade } from './list/ListHead.tsx'
import { ListStatus } from './list/ListStatus.tsx'
import { ListTable } from './list/ListTable.tsx'
import { canOperate } from './list/listScreen.ts'
import { show, toggleSelectAll, toggleSelection } from './list/listState.ts'
import { closePrintDialog, handleConfirmPrint } from './list/printing.ts'
import { ReverseBookkeepDialog } from './list/ReverseBookkeepDialog.tsx'
import { buildStatusCounter, filterRowsByTab, TAB_CONFIG } from './list/statusTabs.ts'
import { useListScreen } from './list/useListScreen.ts'
import { VoucherPrintDialog } from './VoucherPrintDialog.tsx'

/** All vouchers of the period, by status: to audit, post, delete, order and print them. */
export function VoucherList({ isActive }: WorkspacePageProps) {
  const screen = useListScreen(isActive)
  const { store } = screen
  // Subscribes to the whole state, so each tick, message or progress change renders this component
  // again. The memos and stable callbacks below keep such renders from redoing the work on the
  // rows.
  const state = useStore(store)
  // Forms the table's key together with the status tab, so another ledger or tab mounts a fresh
  // table and nothing the old one held locally carries over.
  const ledgerId = useLedgerStore(({ currentLedger }) => currentLedger?.id)
  // The strict comparison makes a missing user count as no administrator.
  const isAdmin = useAuthStore(({ user }) => user?.isAdmin === true)
  // One message serves the status line's state and both dialogs. Switching tabs sets it to null,
  // so a text about the former tab does not linger.
  const { allRows, activeStatusTab, selected, message } = state
  const shownRows = useMemo(() => filterRowsByTab(allRows, activeStatusTab), [allRows, activeStatusTab])
  // Counted from all rows, not the shown ones, so the numbers stay the same whichever tab is open.
  const tabs = useMemo(() => countTabs(allRows), [allRows])
  // The page's scrolling drives the head: onScroll goes to the page, and the result tells the head
  // whether its bar can be used.
  const { isBarUsable, onScroll } = useHeadFade()
  // Until the period's status is there, the period counts as open.
  const isClosedPeriod = state.periodStatus?.is_closed === 1
  // The updater works on the state at the moment of the click, not on the selection seen at
  // render. The callback therefore depends on the store alone and keeps its identity while
  // vouchers are being ticked.
  const toggle = useCallback((id: number) => store.setState((now) => toggleSelection(now, id)), [store])
  const toggleAll = useCallback(() => store.setState(toggleSelectAll), [store])

  return (
    <Page onScroll={onScroll}>
      <ListHead
        isBarUsable={isBarUsable}
        buttons={
          <ListButtons
            tab={activeStatusTab}
            isAdmin={isAdmin}
            isClosedPeriod={isClosedPeriod}
            canOperate={canOperate()}
            selectedCount={selected.length}
            running={state.running}
            onRun={(command) => void runCommand(screen, command)}
          />
        }
      />
      <ListStatus state={state} shownCount={shownRows.length} isClosedPeriod={isClosedPeriod} />
      <TabStrip
        aria-label="凭证状态"
        value={activeStatusTab}
        tabs={tabs}
        onValueChange={(tab) =>
          store.setState((now) => ({ ...show(now, { activeStatusTab: tab }), message: null }))
        }
        className="flex-1 [@media(height<640px)]:h-[calc(100%-40px)] [@media(height<640px)]:flex-none"
      >
        <ListTable
          key={`${ledgerId} ${activeStatusTab}`}
          rows={shownRows}
          selected={selected}
          loading={state.loading}
          empty={TAB_CONFIG.find(({ id }) => id === activeStatusTab)?.empty}
          onOpen={(id) => openVoucherForEdit(screen, id)}
          onToggle={toggle}
          onToggleAll={toggleAll}
        />
      </TabStrip>
      <ReverseBookkeepDialog
        form={state.reverseBookkeepForm}
        voucherCount={selected.length}
        message={message}
        onChange={(changes) =>
          store.setState(({ reverseBookkeepForm }) => ({
            reverseBookkeepForm: { ...reverseBookkeepForm, ...changes },
          }))
        }
        onClose={() => closeReverseBookkeepDialog(screen)}
        onSubmit={() => void submitReverseBookkeep(screen)}
      />
      <VoucherPrintDialog
        open={state.printDialogOpen}
        voucherCount={selected.length}
        layout={state.printLayout}
        doubleGapPx={state.printGap}
        submitting={state.printSubmitting}
        message={message}
        onClose={() => closePrintDialog(screen)}
        onConfirm={() => void handleConfirmPrint(screen)}
        onLayoutChange={(printLayout) => store.setState({ printLayout })}
        onGapChange={(printGap) => store.setState({ printGap })}
      />
    </Page>
  )
}

/**
 * Builds the tab headings with their counts. The tab without a status stands for all vouchers:
 * with 5 rows, 3 of them in one status, it shows 5 and that status's tab shows 3.
 */
function countTabs(rows: VoucherSummaryRow[]) {
  const counts = buildStatusCounter(rows)
  // The test is for undefined, not for a falsy value, so a status of 0 would still be looked up in
  // the counts.
  return TAB_CONFIG.map(({ id, label, status }) => ({
    value: id,
    title: (
      <>
        {label} <span className="font-normal">{status === undefined ? rows.length : counts[status]}</span>
      </>
    ),
  }))
}
