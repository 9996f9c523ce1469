/*
 * Tests the rules for rights as one chain: edits are filtered by `keepEdits`, then listed for
 * sending and applied for display.
 */
import { expect, test } from 'vitest'
import { applyEdits, type GrantEdits, type Grants, hasRight, keepEdits, listChanges } from './grants.ts'

const STORED: Grants = { permissions: { audit: true, unbookkeep: true }, ledgerIds: [2, 10] }
/**
 * Ledger 4 is missing, which makes it the deleted one below.
 */
const LEDGERS = [{ id: 10 }, { id: 3 }, { id: 2 }]

test('a permission that was never stored is not granted', () => {
  expect(hasRight(STORED, 'voucher_entry')).toBe(false)
})

// Ids must sort as numbers: adding 3 to 2 and 10 gives 2, 3, 10, where sorting as text would put
// 10 first.
test.each<[string, [...Parameters<typeof hasRight>][1], boolean, Partial<Grants>]>([
  ['a ledger given', 3, true, { ledgerIds: [2, 3, 10] }],
  ['a ledger taken', 2, false, { ledgerIds: [10] }],
  ['a permission given', 'bookkeeping', true, { permissions: { ...STORED.permissions, bookkeeping: true } }],
  ['what is stored already', 'audit', true, {}],
  ['a ledger that has since been deleted', 4, true, {}],
])('%s: nothing else is sent', (_, right, isGranted, sent) => {
  const edits = keepEdits(new Map([[right, isGranted]]), STORED, LEDGERS)
  expect(listChanges(STORED, edits)).toEqual(sent)
  expect(applyEdits(STORED, edits)).toEqual({ ...STORED, ...sent })
})

// `toBe` checks for the very same Map, on which `UserRow` relies to stop rendering.
test('edits that all still count stay the same', () => {
  const edits: GrantEdits = new Map([[3, true]])
  expect(keepEdits(edits, STORED, LEDGERS)).toBe(edits)
})
