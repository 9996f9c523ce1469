import { createStore, type StoreApi } from 'zustand/vanilla'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { type BeginRequest, createLatestRequest } from '../../../state/requests/latestRequest.ts'
import type { askQuestion } from '../../../ui/index.ts'
import { createListState, type ListState, NO_VOUCHERS } from './listState.ts'

/** One open voucher list, as its operations see it. */
export interface ListScreen {
  store: StoreApi<ListState>
  ask: typeof askQuestion
  /** The requests for the vouchers, and those for the state of the period. */
  beginRows: BeginRequest
  beginPeriodStatus: BeginRequest
  /** False once its tab is closed. */
  isOpen: () => boolean
}

export function createListScreen(ask: ListScreen['ask'], isOpen = () => true): ListScreen {
  return {
    store: createStore(createListState),
    ask,
    isOpen,
    beginRows: createLatestRequest(),
    beginPeriodStatus: createLatestRequest(),
  }
}

/**
 * Drops what belongs to the ledger or period that the user has left, at once and also while the screen is hidden.
 * Answers that are still on their way are not taken any more. Returns the function that ends it.
 */
export function followLedger({ store, beginRows, beginPeriodStatus }: ListScreen): () => void {
  return useLedgerStore.subscribe((now, before) => {
    const isSameLedger = now.currentLedger?.id === before.currentLedger?.id
    if (isSameLedger && now.currentPeriod === before.currentPeriod) return
    beginRows()
    beginPeriodStatus()
    store.setState({
      periodStatus: null,
      previousRows: null,
      message: null,
      // The vouchers of another period may stay on screen until its own are there, but nothing is done to them any more.
      selected: [],
      ...(!isSameLedger && { ...NO_VOUCHERS, loading: true }),
    })
  })
}

export function canOperate(): boolean {
  return bridge.isDesktop && useLedgerStore.getState().currentLedger !== null
}
