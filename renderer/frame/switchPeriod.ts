import { bridge } from '../state/bridge.ts'
import { useLedgerStore } from '../state/ledgerStore.ts'

/** Moves every screen to another period at once; the main process stores it behind them. */
export async function switchPeriod(period: string): Promise<void> {
  const { currentLedger, updateCurrentLedgerPeriod, extendStart } = useLedgerStore.getState()
  if (!currentLedger) return
  updateCurrentLedgerPeriod(period)
  try {
    const reply = await bridge.api.ledger.update({
      id: currentLedger.id,
      currentPeriod: period,
    })
    if (reply.success) extendStart(currentLedger.id, period)
    else console.error('switch period failed', reply.error)
  } catch (error) {
    console.error('switch period failed', error)
  }
}
