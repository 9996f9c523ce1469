import { bridge } from '../requests/bridge.ts'
import { useAuthStore } from '../user/authStore.ts'
import { type LedgerRow, useLedgerStore } from './ledgerStore.ts'

/** Remembers who is signed in, and tells later whether it is still the same user. */
export function rememberUser(): () => boolean {
  const { user } = useAuthStore.getState()
  return () => useAuthStore.getState().user === user
}

/** Reads the ledgers anew and goes on with the chosen one; without a choice the current one stays. */
export async function refreshLedgers(
  choose?: (ledgers: LedgerRow[]) => LedgerRow | undefined,
): Promise<LedgerRow[]> {
  const isSameUser = rememberUser()
  const ledgers = await bridge.api.ledger.list()
  if (!isSameUser()) return ledgers
  const { setLedgers, setCurrentLedger } = useLedgerStore.getState()
  setLedgers(ledgers)
  const chosen = choose?.(ledgers)
  if (chosen) setCurrentLedger(chosen)
  return ledgers
}
