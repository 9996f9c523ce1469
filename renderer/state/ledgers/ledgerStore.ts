import { create } from 'zustand'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'

export type { LedgerRow }

interface LedgerState {
  /** The ledgers that the signed-in user can see, newest first. */
  ledgers: LedgerRow[]
  /** A row of its own: a fresh list doesn't change it. */
  currentLedger: LedgerRow | null
  /** "YYYY-MM", or the empty text. */
  currentPeriod: string
}

interface LedgerStore extends LedgerState {
  setLedgers(ledgers: LedgerRow[]): void
  setCurrentLedger(ledger: LedgerRow | null): void
  updateCurrentLedgerPeriod(period: string): void
  /** A stored period before the ledger's start has moved the start back to it. */
  extendStart(ledgerId: number, period: string): void
  reset(): void
}

const EMPTY: LedgerState = { ledgers: [], currentLedger: null, currentPeriod: '' }

/** The ledger and the period on which every screen works. */
export const useLedgerStore = create<LedgerStore>()((set) => ({
  ...EMPTY,
  setLedgers: (ledgers) => set({ ledgers }),
  setCurrentLedger: (ledger) => set({ currentLedger: ledger, currentPeriod: ledger?.current_period ?? '' }),
  updateCurrentLedgerPeriod: (period) => set((state) => movePeriod(state, period)),
  extendStart: (ledgerId, period) => set((state) => moveStart(state, ledgerId, period)),
  reset: () => set(EMPTY),
}))

function movePeriod({ ledgers, currentLedger }: LedgerState, period: string): Partial<LedgerState> {
  if (!currentLedger) return { currentPeriod: period }
  const move = (ledger: LedgerRow) => ({ ...ledger, current_period: period })
  return {
    currentPeriod: period,
    currentLedger: move(currentLedger),
    ledgers: ledgers.map((ledger) => (ledger.id === currentLedger.id ? move(ledger) : ledger)),
  }
}

function moveStart(
  { ledgers, currentLedger }: LedgerState,
  ledgerId: number,
  period: string,
): Partial<LedgerState> {
  const move = (ledger: LedgerRow) =>
    ledger.id === ledgerId && period !== '' && period < ledger.start_period
      ? { ...ledger, start_period: period }
      : ledger
  return { currentLedger: currentLedger && move(currentLedger), ledgers: ledgers.map(move) }
}
