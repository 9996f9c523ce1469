import { useLedgerStore } from '../ledgers/ledgerStore.ts'
import { bridge } from './bridge.ts'
import { useLatestAnswer } from './useLatestAnswer.ts'

interface LedgerRows<Rows> {
  rows: Rows
  /** True only until the current ledger's first rows have come. */
  isLoading: boolean
  /** Reads them again; what goes wrong goes to the caller. */
  reload: () => Promise<void>
}

/**
 * The latest answer about the current ledger, for a page that stays when the ledger changes. Rows of another ledger
 * never stand here, not even while the new ones are on their way.
 */
export function useLedgerRows<Rows>(
  read: (ledgerId: number) => Promise<Rows>,
  none: Rows,
  onFailure: (error: unknown) => void,
): LedgerRows<Rows> {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const { answer, answered, askNow } = useLatestAnswer({
    question: ledger,
    ask: ({ id }) => read(id),
    onFailure,
  })
  const isCurrent = answered?.id === ledger?.id
  return {
    rows: isCurrent ? (answer ?? none) : none,
    isLoading: bridge.isDesktop && ledger !== null && !isCurrent,
    reload: () => askNow(bridge.isDesktop ? useLedgerStore.getState().currentLedger : null),
  }
}
