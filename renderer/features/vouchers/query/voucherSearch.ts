import { createStore, type StoreApi } from 'zustand/vanilla'
import type { VoucherListQuery, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import type { QueryFilters } from './queryFilters.ts'

export interface QueryState extends QueryFilters {
  /** The vouchers keep the order in which the books gave them. */
  rows: VoucherSummaryRow[]
  /** The question that the rows answer, as text. */
  answered: string
  /** What is being asked, as text; empty while nothing is. */
  pending: string
  error: string
}

/** What one open query knows. It stays with one ledger: another one begins another query. */
export type QueryStore = StoreApi<QueryState>

export function createQueryStore(filters: QueryFilters): QueryStore {
  return createStore(() => ({ ...filters, rows: [], answered: '', pending: '', error: '' }))
}

/** 查询: finds the ledger's vouchers that are not deleted. */
export async function runQuery(store: QueryStore): Promise<void> {
  const ledgerId = useLedgerStore.getState().currentLedger?.id
  if (ledgerId === undefined) return store.setState({ rows: [], error: '请先选择账套' })
  if (!bridge.isDesktop) return store.setState({ rows: [], error: '浏览器预览模式不支持查询' })
  const request = toRequest(ledgerId, store.getState())
  const pending = JSON.stringify(request)
  // The second click of a double click asks for nothing new.
  if (pending === store.getState().pending) return
  store.setState({ pending, error: '' })
  let outcome: Partial<QueryState>
  try {
    outcome = { rows: await bridge.api.voucher.list(request) }
  } catch (error) {
    outcome = { rows: [], error: failureText(error, '查询失败') }
  }
  // Only what was asked last is wanted.
  if (pending === store.getState().pending) {
    store.setState({ ...outcome, answered: pending, pending: '' })
  }
}

function toRequest(ledgerId: number, filters: QueryFilters): VoucherListQuery {
  return {
    ledgerId,
    voucherId: filters.voucherId ?? undefined,
    dateFrom: filters.dateFrom || undefined,
    dateTo: filters.dateTo || undefined,
    keyword: filters.keyword.trim() || undefined,
  }
}
