/*
 * Checks where each key leads from a cell of the opening grid. Every case names a starting cell,
 * the key pressed and the cell expected; findNextCell needs no DOM, so plain objects stand in for
 * events.
 */
import { expect, test } from 'vitest'
import { type CellKey, findNextCell } from './amountCells.ts'
import type { AmountSide, OpeningRow } from './openingSheet.ts'

/**
 * Enter goes to the side a line calls its own: credit on the second, where the amount stands
 * despite direction 1, and credit on the empty third, by its direction -1.
 */
const ROWS: OpeningRow[] = [
  { code: '1001', name: '', balanceDirection: 1, debit: '5', credit: '' },
  { code: '1122', name: '', balanceDirection: 1, debit: '', credit: '3' },
  { code: '1602', name: '', balanceDirection: -1, debit: '', credit: '' },
]

// A case without `to` expects undefined, which means that the key is left to the field.
test.each<{ at: [number, AmountSide]; press: Partial<CellKey>; to?: [number, AmountSide] | 'end' }>([
  { at: [0, 'debit'], press: { key: 'Enter' }, to: [1, 'credit'] },
  { at: [1, 'debit'], press: { key: 'Enter' }, to: [2, 'credit'] },
  { at: [2, 'credit'], press: { key: 'Enter' }, to: 'end' },
  { at: [0, 'debit'], press: { key: 'Enter', shiftKey: true } },
  { at: [2, 'credit'], press: { key: 'Enter', isCommand: true } },
  { at: [1, 'credit'], press: { key: 'Enter', shiftKey: true }, to: [0, 'debit'] },
  { at: [0, 'debit'], press: { key: 'ArrowDown' }, to: [1, 'debit'] },
  { at: [0, 'debit'], press: { key: 'PageDown' }, to: [2, 'debit'] },
  { at: [0, 'debit'], press: { key: 'ArrowRight', isAtEnd: true }, to: [0, 'credit'] },
  { at: [0, 'debit'], press: { key: 'ArrowRight', isAtStart: true } },
  { at: [0, 'credit'], press: { key: 'ArrowLeft', isAtStart: true }, to: [0, 'debit'] },
  { at: [1, 'debit'], press: { key: 'Home' } },
  { at: [1, 'debit'], press: { key: 'ArrowDown', isCommand: true } },
])('from $at, $press leads to $to', ({ at, press, to }) => {
  const key = { key: '', shiftKey: false, isCommand: false, isAtStart: false, isAtEnd: false, ...press }
  const next = findNextCell(key, { index: at[0], side: at[1] }, ROWS, 10)
  expect(typeof next === 'object' ? [next.index, next.side] : next).toEqual(to)
})
