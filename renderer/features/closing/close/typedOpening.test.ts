/*
 * Checks when closing December would replace opening amounts typed into the next January. Every
 * case starts from a December that opens with 100 on 1122 and -100 on 4001, changes the books, and
 * then compares how December ends with how January opens.
 */
import { expect, test } from 'vitest'
import { createSubjectCommand } from '../../../../main/commands/accounts/accountCommands.ts'
import { listSubjectBalancesCommand } from '../../../../main/commands/books/bookCommands.ts'
import { reopenPeriodCommand } from '../../../../main/commands/closing/periodCommands.ts'
import { type ClosingBooks, openClosingBooks } from '../../../../test/support/features/closingBooks.ts'
import { scriptDesktop } from '../../../state/requests/bridge.fake.ts'
import { findTypedJanuary } from './typedOpening.ts'

const TYPED = '2026-01'

test.each<[string, string | null, (books: ClosingBooks) => Promise<unknown>]>([
  ['nothing was typed', null, async () => {}],
  ['an amount was typed otherwise', TYPED, ({ saveOpening }) => saveOpening('2026-01', { 1122: 90 })],
  ['a balance was typed away', TYPED, ({ saveOpening }) => saveOpening('2026-01', { 1122: 0 })],
  [
    'a balance was moved to a sub-account',
    TYPED,
    async ({ run, saveOpening }) => {
      await run(createSubjectCommand, { parentCode: '1122', code: '112201', name: '甲公司' })
      // The 100 is the same in total, but the comparison goes by subject code, and December has
      // nothing on 112201.
      await saveOpening('2026-01', { 1122: 0, 112201: 100 })
    },
  ],
  [
    'the typed amount is what the year ends with, also after a late voucher',
    null,
    async ({ book, saveOpening }) => {
      // 1122 already ends December with 100, so saving the same amount does not detach January:
      // the 7 booked afterwards reaches both sides.
      await saveOpening('2026-01', { 1122: 100 })
      await book({ 1122: 7, 6001: -7 })
    },
  ],
  [
    'December is closed again after a late voucher, and others wait',
    null,
    async ({ book, close, run }) => {
      await close('2025-12')
      await run(reopenPeriodCommand, { period: '2025-12' })
      await book({ 1122: 7, 2202: -7 })
      // This voucher is not posted, and it must not make the two sides differ.
      await book({ 1122: 7, 2202: -7 }, { status: 1 })
    },
  ],
])('whether a close replaces typed amounts when %s', async (_name, january, act) => {
  const books = await openClosingBooks({ startPeriod: '2025-12' })
  await books.saveOpening('2025-12', { 1122: 100, 4001: -100 })
  await act(books)
  scriptDesktop({ 'book:subjectBalances': (query: object) => books.run(listSubjectBalancesCommand, query) })
  expect(await findTypedJanuary(books.ledgerId, '2025-12')).toBe(january)
  // A month other than December gives null whatever was typed.
  expect(await findTypedJanuary(books.ledgerId, '2025-11')).toBeNull()
})
