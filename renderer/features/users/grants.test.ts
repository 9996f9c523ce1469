import { expect, test } from 'vitest'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { type Grants, keepEdits, storedGrants, toggleLedger, togglePermission } from './grants.ts'

const USER = { permissions: { unbookkeep: true }, ledgerIds: [2, 10] } as Partial<UserOutput> as UserOutput
const STORED = storedGrants(USER)
const LEDGERS = [{ id: 10 }, { id: 3 }, { id: 2 }]

test('a permission that was never stored is the one of a new user, and no other is lost', () => {
  expect(STORED.permissions).toMatchObject({ voucher_entry: true, audit: false, unbookkeep: true })
})

test.each<[string, Grants, object | null]>([
  ['a granted ledger', toggleLedger(STORED, 3), { ledgerIds: [2, 3, 10] }],
  ['a ledger granted and taken back', toggleLedger(toggleLedger(STORED, 3), 3), null],
  ['a ledger taken back and granted', toggleLedger(toggleLedger(STORED, 2), 2), null],
  ['a permission', togglePermission(STORED, 'audit'), { permissions: { audit: true, unbookkeep: true } }],
  ['a ledger that has since been deleted', toggleLedger(STORED, 4), null],
])('what is left to save of %s', (_, edits, left) => {
  const kept = keepEdits(edits, STORED, LEDGERS)
  if (left) expect(kept).toMatchObject(left)
  else expect(kept).toBeNull()
})
