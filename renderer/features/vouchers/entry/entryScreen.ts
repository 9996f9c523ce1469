import { createStore, type StoreApi } from 'zustand/vanilla'
import type { ElectronicVoucherDraft } from '../../../../shared/contracts/requests/electronicVoucher.ts'
import { getPeriodDateRange, isPeriod } from '../../../../shared/periods.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { type BeginRequest, createLatestRequest } from '../../../state/requests/latestRequest.ts'
import type { askQuestion, Message } from '../../../ui/index.ts'
import type { EditRequest } from './editRequest.ts'
import { createEntryState, type EntryState } from './entryState.ts'
import type { DateRange } from './voucherDate.ts'

type RequestKind = 'voucher' | 'vouchers' | 'number' | 'subjects' | 'periodStatus' | 'defaults'

/** One open entry screen, as its operations see it. It stays with one ledger: another one brings a new screen. */
export interface EntryScreen {
  ledgerId: number | null
  store: StoreApi<EntryState>
  ask: typeof askQuestion
  /** Counts a request; its answer is wanted while no later one of the same kind was begun and the screen is open. */
  begin: (kind: RequestKind) => () => boolean
  /** The tab's request to show a saved voucher. */
  request: EditRequest | null
  /** The request that the user has left for a new voucher. */
  leftToken: string | null
  /** The request that was followed last, and in which period. */
  followed: string | null
  /** The draft of an electronic voucher that the tab was handed last. */
  handedDraft: ElectronicVoucherDraft | null
  /** Settle with the load of the defaults, of the subjects, of the period's vouchers, and with the last save. */
  defaults: Promise<void> | null
  subjects: Promise<void> | null
  vouchers: Promise<void> | null
  lastSave: Promise<boolean> | null
  /** How the last save was told. */
  savedMessage: Message | null
  /** When a typed date or a changed subject was refused last, by a clock that nobody can set back. */
  refusedAt: number
  /** Called when the screen stands, and the returned function when it goes: then no answer is wanted any more. */
  open: () => () => void
  isOpen: () => boolean
}

/**
 * A tab keeps its draft, and begins afresh from it whenever its ledger is chosen again. A booked one would be keyed in
 * a second time, only to be refused, and the refusal would stay on its record.
 */
const bookedDrafts = new WeakSet<ElectronicVoucherDraft>()

export function noteDraftBooked({ handedDraft }: EntryScreen): void {
  if (handedDraft) bookedDrafts.add(handedDraft)
}

export function createEntryScreen(
  source: ElectronicVoucherDraft | null,
  ask: EntryScreen['ask'],
): EntryScreen {
  const { currentLedger, currentPeriod } = useLedgerStore.getState()
  const counts: Record<RequestKind, BeginRequest> = {
    voucher: createLatestRequest(),
    vouchers: createLatestRequest(),
    number: createLatestRequest(),
    subjects: createLatestRequest(),
    periodStatus: createLatestRequest(),
    defaults: createLatestRequest(),
  }
  const unbooked = source && !bookedDrafts.has(source) ? source : null
  const store = createStore(() => createEntryState(unbooked, currentPeriod))
  let isOpen = false
  return {
    ledgerId: currentLedger?.id ?? null,
    store,
    ask,
    begin: (kind) => {
      const isLatest = counts[kind]()
      return () => isOpen && isLatest()
    },
    request: null,
    leftToken: null,
    followed: null,
    handedDraft: source,
    defaults: null,
    subjects: null,
    vouchers: null,
    lastSave: null,
    savedMessage: null,
    refusedAt: -Infinity,
    isOpen: () => isOpen,
    open: () => {
      isOpen = true
      const stopFollowing = useLedgerStore.subscribe((now, before) => {
        // What was told belongs to its month.
        if (now.currentPeriod !== before.currentPeriod) store.setState({ message: null, dateRefusal: null })
      })
      return () => {
        isOpen = false
        stopFollowing()
      }
    },
  }
}

/** The period in which the user works. */
export function getActivePeriod(): string | null {
  const { currentPeriod } = useLedgerStore.getState()
  return isPeriod(currentPeriod) ? currentPeriod : null
}

/**
 * The days among which a voucher's date must lie. Whoever may only look at another month still enters vouchers in the
 * ledger's own.
 */
export function getDaysFor(date: string): DateRange | null {
  const { ledgers, currentLedger } = useLedgerStore.getState()
  const ownPeriod = ledgers.find(({ id }) => id === currentLedger?.id)?.current_period
  const period = ownPeriod && date.startsWith(ownPeriod) ? ownPeriod : getActivePeriod()
  return period ? getPeriodDateRange(period) : null
}
