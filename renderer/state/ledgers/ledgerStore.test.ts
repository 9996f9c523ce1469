/*
 * Checks which ledger becomes current when a list arrives, how the stored preference is read, and
 * what the store keeps or renews. The first two are plain functions; the last two tests work on
 * the one shared store.
 */
import { beforeEach, expect, test } from 'vitest'
import { preferredLedgerId, resolveCurrentLedger } from './ledgerChoice.ts'
import { type LedgerRow, useLedgerStore } from './ledgerStore.ts'

const ledger = (id: number): LedgerRow => ({
  id,
  name: `账套 ${id}`,
  standard_type: 'enterprise',
  taxpayer_identification_number: '',
  start_period: '2026-01',
  current_period: '2026-03',
  created_at: '',
})

// The store outlives a test, so its ledgers and period would otherwise leak into the next.
beforeEach(() => useLedgerStore.getState().reset())

// With 2 gone from the list, the preferred 1 opens; if 9 is not listed either, the first row, 3,
// does. An empty list gives null, read here as undefined.
test.each([
  { listed: [3, 2, 1], current: 2, preferred: 1, opens: 2 },
  { listed: [3, 1], current: 2, preferred: 1, opens: 1 },
  { listed: [3, 1], current: 2, preferred: 9, opens: 3 },
  { listed: [], current: 2, preferred: 1, opens: undefined },
])('of $listed, with $current in work and $preferred preferred, $opens opens', (row) => {
  expect(resolveCurrentLedger(row.listed.map(ledger), row.current, row.preferred)?.id).toBe(row.opens)
})

// An empty or absent text becomes 0 and "x" becomes NaN, and neither is a positive integer.
test.each([
  ['7', 7],
  ['', null],
  ['0', null],
  ['1.5', null],
  ['x', null],
  [undefined, null],
])('the preference %j means ledger %j', (preference, id) => {
  expect(preferredLedgerId(preference)).toBe(id)
})

test('a fresh list renews the facts of the current ledger, and leaves its month and an unchanged record', () => {
  const store = useLedgerStore.getState()
  const current = ledger(2)
  store.setCurrentLedger(current)
  store.setLedgers([ledger(1), { ...ledger(2), current_period: '2026-09' }])
  // The listed row differs only in its month, 2026-09 against 2026-03, so the very same object
  // must remain.
  expect(useLedgerStore.getState().currentLedger).toBe(current)
  const facts = {
    name: '新名',
    standard_type: 'npo' as const,
    taxpayer_identification_number: '91',
    start_period: '2025-12',
  }
  store.setLedgers([{ ...ledger(2), ...facts, current_period: '2026-09' }])
  // The four facts are taken over, but the month is still 2026-03.
  expect(useLedgerStore.getState().currentLedger).toEqual({ ...current, ...facts })
})

test('a period moves the current ledger and its row in the list, and no other', () => {
  const store = useLedgerStore.getState()
  store.setLedgers([ledger(1), ledger(2)])
  store.setCurrentLedger(ledger(2))
  store.updateCurrentLedgerPeriod('2026-05')
  // Read anew, because the state fetched at the start is a snapshot that serves only for its
  // actions.
  const { ledgers, currentLedger, currentPeriod } = useLedgerStore.getState()
  expect([currentPeriod, currentLedger?.current_period]).toEqual(['2026-05', '2026-05'])
  expect(ledgers.map((row) => row.current_period)).toEqual(['2026-03', '2026-05'])
})
