import { createStore, type StoreApi } from 'zustand/vanilla'
import type { VoucherListQuery, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { bridge } from '../../../state/bridge.ts'
import { failureText } from '../../../state/failureText.ts'
import { useLedgerStore } from '../../../state/ledgerStore.ts'
import { createRequestCount } from '../requestCount.ts'
import type { QueryFilters } from './queryFilters.ts'

export interface QueryState extends QueryFilters {
  /** In the order of the answer. */
  rows: VoucherSummaryRow[]
  loading: boolean
  error: string
}

/** One open query. It stays with one ledger: another one brings a new screen. */
export interface QueryScreen {
  store: StoreApi<QueryState>
  /** Counts the queries: only the answer to the latest is taken. */
  begin: () => () => boolean
}

export function createQueryScreen(filters: QueryFilters): QueryScreen {
  return {
    store: createStore<QueryState>(() => ({ ...filters, rows: [], loading: false, error: '' })),
    begin: createRequestCount(),
  }
}

/** 查询: finds the ledger's vouchers that are not deleted. */
export async function runQuery({ store, begin }: QueryScreen): Promise<void> {
  const ledgerId = useLedgerStore.getState().currentLedger?.id
  const isWanted = begin()
  if (ledgerId === undefined) return store.setState({ rows: [], error: '请先选择账套' })
  if (!bridge.isDesktop) return store.setState({ rows: [], error: '浏览器预览模式不支持查询' })
  store.setState({ loading: true, error: '' })
  let outcome: Partial<QueryState>
  try {
    outcome = { rows: await bridge.api.voucher.list(toRequest(ledgerId, store.getState())) }
  } catch (error) {
    outcome = { rows: [], error: failureText(error, '查询失败') }
  }
  if (isWanted()) store.setState({ ...outcome, loading: false })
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
