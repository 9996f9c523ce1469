/*
 * Checks how a subject is judged restricted or not, first by asking the resolver directly and then
 * through whole statements built from posted vouchers. The direct cases change the subjects and
 * the carry-forward rules by SQL before the resolver is created, because it reads both tables at
 * that moment. The later tests post entries, with debits positive and credits negative, and look
 * at the figures or at the refusal.
 */
import { expect, test } from 'vitest'
import {
  type BookedEntry,
  openStatementBooks,
  readFigures,
} from '../../../../../test/support/features/statementBooks.ts'
import { createNgoRestrictionResolver } from './ngoRestriction.ts'

const openBooks = () => openStatementBooks({ standard: 'npo' })
const missing = (code: string) =>
  `民非科目 ${code} 缺少明确的限定性质，无法生成报表；请核实科目分类，不要修改已记账凭证`
/**
 * Empties the table first, so that a case depends on the rules it adds itself and not on those the
 * books came with.
 */
const NO_RULES = 'DELETE FROM pl_carry_forward_rules;'
/**
 * Two rules for the same subject are taken in the order of their ids, so the order of insertion
 * decides between them.
 */
const rule = (from: string, to: string) =>
  `INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (1, '${from}', '${to}');`
/**
 * Stored as a user's subject, so it can't count as a branch itself: 32010201 gets its answer by
 * walking up to 320102, while 320103 finds no branch on its way.
 */
const child = (code: string, parent: string) =>
  `INSERT INTO subjects (ledger_id, code, name, parent_code, category, is_system)
   VALUES (1, '${code}', '明细', '${parent}', 'net_assets', 0);`

// biome-ignore format: one case a line
test.each<[name: string, sql: string, code: string, answer: boolean | string]>([
  ['income by its branch', NO_RULES, '41010209', true],
  ['income without a branch by its rule', rule('410109', '310201'), '410109', true],
  ['an expense without a rule', NO_RULES, '5101', false],
  ['the closest rule', NO_RULES + rule('5101', '3101') + rule('510102', '3102'), '51010201', true],
  ['the older of two rules', NO_RULES + rule('5101', '3102') + rule('5101', '3101'), '5101', true],
  ['a correction below a branch of the chart', child('32010201', '320102'), '32010201', true],
  ['a rule against the branch', NO_RULES + rule('410101', '3102'), '410101', '民非科目 410101 的限定性质分支与结转目标 3102 冲突'],
  ['a rule to something else, even with a branch', NO_RULES + rule('4101', '3201'), '410102', '民非科目 410102 的结转目标 3201 无法确定限定性质'],
  ['the top of an income', '', '4101', missing('4101')],
  ['a correction beside the branches', child('320103', '3201'), '320103', missing('320103')],
  ["a user's subject with the code of a branch", `UPDATE subjects SET is_system = 0 WHERE code = '320101'`, '320101', missing('320101')],
  ['parents in a circle', child('320108', '320109') + child('320109', '320108'), '320108', missing('320108')],
])('%s', async (_name, sql, code, answer) => {
  const { db, ledgerId } = await openBooks()
  db.exec(sql)
  const isRestricted = createNgoRestrictionResolver(db, ledgerId)
  // A text as the answer is the message of the refusal expected.
  if (typeof answer === 'string') expect(() => isRestricted(code)).toThrow(answer)
  else expect(isRestricted(code)).toBe(answer)
})

test('an unclear subject stops the sheet while it has a balance, and the activity statement while it has entries', async () => {
  const books = await openBooks()
  await books.post(['1121', 100], ['410101', -100])
  await books.enter('2026-02')
  await books.post(['410101', 100], ['1121', -100])
  // Branch 01 of the income says unrestricted and 3102 says restricted, so from here on the
  // resolver refuses 410101.
  books.db.exec(NO_RULES + rule('410101', '3102'))
  expect(() => books.build('balance_sheet', '2026-01')).toThrow('冲突')
  expect(readFigures(books.build('balance_sheet', '2026-02'))).toEqual({})
  expect(() =>
    books.build('activity_statement', '2026-01..2026-02', { activityCurrentPeriod: null }),
  ).toThrow('冲突')
})

// biome-ignore format: one case a line
test.each<[string, BookedEntry[]]>([
  ['into the other class', [['320102', 50], ['3101', -50]]],
  ['together with other business', [['320101', 50], ['3101', -50], ['1121', 9], ['2202', -9]]],
])('a correction that is closed %s stops the activity statement', async (_name, entries) => {
  const books = await openBooks()
  // The first pair leaves 50 gained by one class and lost by the other. The second cancels out,
  // but only two of its four entries are corrections or net assets.
  const id = await books.post(...entries)
  expect(() => books.build('activity_statement', '2026-01')).toThrow(
    `凭证 ${id}（2026-01-15）的以前年度调整与净资产分录无法可靠分解，请核实混合业务或跨性质结转`,
  )
})

test('only what one class loses and the other gains is a transfer', async () => {
  const books = await openBooks()
  // The restricted class loses 70 and the other gains 50, so 50 is the transfer; the remaining 20
  // went to 2202.
  await books.post(['3102', 70], ['3101', -50], ['2202', -20])
  // Both classes gain here, so nothing was transferred.
  await books.post(['1121', 900], ['3101', -400], ['3102', -500])
  expect(readFigures(books.build('activity_statement', '2026-01'))).toEqual({
    'restricted-to-unrestricted': [50, -50, 0, 50, -50, 0],
    'net-assets-change': [50, -50, 0, 50, -50, 0],
  })
})
