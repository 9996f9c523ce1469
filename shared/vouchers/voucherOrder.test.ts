/*
 * Checks the display order of vouchers on one list that needs each sort key in turn.
 */
import { expect, test } from 'vitest'
import { sortVouchersForDisplay } from './voucherOrder.ts'

// 收, 转, 付 and 'constructor' share one weight, so their numbers decide, and 10 follows 4 as a
// number. 'constructor' would also expose a lookup in a plain object, which inherits that name.
test('vouchers stand by the weight of their word, then by number, date and id', () => {
  const inOrder = [
    ['记', 1, '2025-03-31', 9],
    ['记', 2, '2025-03-01', 5],
    ['记', 2, '2025-03-02', 3],
    ['记', 2, '2025-03-02', 4],
    ['结', 1, '2025-03-31', 8],
    ['收', 2, '2025-03-31', 7],
    ['转', 3, '2025-03-01', 2],
    ['付', 4, '2025-03-01', 1],
    ['constructor', 10, '2025-03-01', 6],
  ].map(([voucher_word, voucher_number, voucher_date, id]) => ({
    voucher_word: voucher_word as string,
    voucher_number: voucher_number as number,
    voucher_date: voucher_date as string,
    id: id as number,
  }))
  const byId = inOrder.toSorted((left, right) => left.id - right.id)
  const given = [...byId]
  expect(sortVouchersForDisplay(byId)).toEqual(inOrder)
  // Sorting must leave the caller's array as it was.
  expect(byId).toEqual(given)
})
