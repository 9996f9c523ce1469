import { create } from 'zustand'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'

export type { LedgerRow }

interface LedgerState {
  /** The ledgers that the signed-in user can see, newest first. */
  ledgers: LedgerRow[]
  /** A row of its own: a fresh list renews it only in part. */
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
  setLedgers: (ledgers) =>
    set(({ currentLedger }) => ({ ledgers, currentLedger: renew(currentLedger, ledgers) })),
  setCurrentLedger: (ledger) => set({ currentLedger: ledger, currentPeriod: ledger?.current_period ?? '' }),
  updateCurrentLedgerPeriod: (period) => set((state) => movePeriod(state, period)),
  extendStart: (ledgerId, period) => set((state) => moveStart(state, ledgerId, period)),
  reset: () => set(EMPTY),
}))

/** What others have changed in a ledger shows in it at once. The working month stays as the user has it. */
function renew(current: LedgerRow | null, ledgers: readonly LedgerRow[]): LedgerRow | null {
  const listed = ledgers.find(({ id }) => id === current?.id)
  if (!current || !listed) return current
  const { name, standard_type, taxpayer_identification_number, start_period } = listed
  const facts = { name, standard_type, taxpayer_identification_number, start_period }
  // Screens read anew for another record.
  const isSame = Object.entries(facts).every(([key, value]) => current[key as keyof typeof facts] === value)
  return isSame ? current : { ...current, ...facts }
}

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
