/*
 * Follows a query from its presets to the request that is sent and the state that is left. Each
 * test gets fresh scripted books, whose `sent` list shows which requests really went out.
 */
import { beforeEach, expect, test } from 'vitest'
import { type ScriptedBooks, scriptBooks } from '../books.fake.ts'
import { getMonthToDate, getWholeYear, readPresets } from './queryFilters.ts'
import { createQueryStore, runQuery } from './voucherSearch.ts'

let books: ScriptedBooks

beforeEach(() => {
  books = scriptBooks()
})

const MARCH = getMonthToDate(new Date(2026, 2, 18))

test('the query starts with the month up to today', () => {
  expect(readPresets({}, MARCH)).toEqual({
    dateFrom: '2026-03-01',
    dateTo: '2026-03-18',
    keyword: '',
    voucherId: null,
  })
  expect(getWholeYear(new Date(2026, 2, 18))).toEqual({ dateFrom: '2026-01-01', dateTo: '2026-12-31' })
})

// Keywords are trimmed and blank ones left out. In the second case the empty start date replaces
// the first of the month and then drops out of the request; `toEqual` passes over undefined
// properties.
test.each([
  [{ presetKeyword: ' 货款 ' }, { dateFrom: '2026-03-01', dateTo: '2026-03-18', keyword: '货款' }],
  [
    { presetDateFrom: '', presetKeyword: '  ', presetVoucherId: 7 },
    { voucherId: 7, dateTo: '2026-03-18' },
  ],
])('%j asks for what is given', async (presets, request) => {
  await runQuery(createQueryStore(readPresets(presets, MARCH)))
  expect(books.sent).toEqual([['voucher:list', { ledgerId: 3, ...request }]])
})

test('only the latest query counts, however late the first one is answered', async () => {
  const store = createQueryStore(readPresets({}, MARCH))
  const gate = Promise.withResolvers<void>()
  books.before['voucher:list'] = () => gate.promise.then(() => Promise.reject(new Error('登录态已失效')))
  // Both ask the same question, so the second call returns at once: with the changed keyword
  // below, that makes two requests, not three.
  const first = [runQuery(store), runQuery(store)]
  books.before['voucher:list'] = undefined
  store.setState({ keyword: '货款' })
  await runQuery(store)
  // The rejection comes when `pending` is already empty again, so its error text is never stored.
  gate.resolve()
  await Promise.all(first)
  expect(store.getState()).toMatchObject({ rows: [], error: '', pending: '' })
  expect(books.sent).toHaveLength(2)
})
