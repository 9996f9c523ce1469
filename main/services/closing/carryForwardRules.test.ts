/*
 * Checks through the commands how carry-forward rules are listed, previewed and saved. Each test
 * gets fresh books, and most let setUp replace the chart and the rules of ledger 1; toRules reads
 * the same short notation for stored and for submitted rules. The first table follows the rules
 * that a listing inherits, the next two the refusals with their messages.
 */
import { beforeEach, expect, test } from 'vitest'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import {
  listCarryForwardRulesCommand,
  previewCarryForwardCommand,
  saveCarryForwardRulesCommand,
} from '../../commands/closing/periodCommands.ts'
import { carryForwardRulesSnapshot } from './storedRules.ts'

const CATEGORIES: Record<string, string> = { 1: 'asset', 4: 'equity', 6: 'profit_loss' }

let books: ClosingBooks

beforeEach(async () => {
  books = await openClosingBooks()
})

/** A chart of these codes alone, none naming a parent, with rules such as "6001>4103". */
function setUp(codes: string, rules: string): void {
  books.db.exec('DELETE FROM subjects; DELETE FROM pl_carry_forward_rules')
  const subject = books.db.prepare(
    'INSERT INTO subjects (ledger_id, code, name, category, balance_direction) VALUES (1, ?, ?, ?, 1)',
  )
  // The first digit decides the category, so a chart here can only use codes that begin with 1, 4
  // or 6.
  for (const code of codes.split(' ')) subject.run(code, '名', CATEGORIES[code[0]!]!)
  const rule = books.db.prepare(
    'INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (1, ?, ?)',
  )
  for (const { fromSubjectCode, toSubjectCode } of toRules(rules)) rule.run(fromSubjectCode, toSubjectCode)
}

function toRules(text: string) {
  return (text.match(/\S+/g) ?? []).map((pair) => {
    // A pair such as "6001>" gives an empty target, which is how a case stores a source whose
    // target is not chosen.
    const [fromSubjectCode = '', toSubjectCode = ''] = pair.split('>')
    return { fromSubjectCode, toSubjectCode }
  })
}

const readStored = () =>
  carryForwardRulesSnapshot(books.db, 1).map((rule) => `${rule.from_subject_code}>${rule.to_subject_code}`)

// After the name come the chart, the stored rules, the rules listed and those the listing adds. In
// the sixth case 60010102 has no rule. Its closest ancestor is 600101, below which the one rule
// goes to 410301, so it takes that and not the 410302 of 6001.
test.each([
  ['twins and rules of no source count not', '4103 6001', '6001>4103 6001>4103 6999>4103', '6001>4103', ''],
  ['a target hands down to its only leaf', '4103 410301 6001', '6001>4103 6001>410301', '6001>410301', ''],
  ['but not to one of two', '4103 410301 410302 6001', '6001>4103', '6001>4103', ''],
  ['nor outside the year’s profit', '4103 4104 410401 6001', '6001>4104', '6001>4104', ''],
  [
    'a leaf inherits the stored target',
    '4103 410301 6001 600101',
    '6001>4103',
    '600101>410301',
    '600101>4103',
  ],
  [
    'from the closest ancestor, where all below it agree',
    '410301 410302 6001 600101 60010101 60010102',
    '6001>410302 60010101>410301',
    '60010101>410301 60010102>410301',
    '60010102>410301',
  ],
  [
    'nothing where they differ, or no ancestor is',
    '410301 410302 6001 600101 600102 600103 6602',
    '600101>410301 600102>410302',
    '600101>410301 600102>410302',
    '',
  ],
])('the listed rules: %s', async (_name, codes, stored, listed, attached) => {
  setUp(codes, stored)
  // The first listing stores what it inherits. The second must find that and add nothing, or the
  // log would hold a second event.
  await books.run(listCarryForwardRulesCommand)
  const rules = await books.run(listCarryForwardRulesCommand)
  expect(rules.map((rule) => `${rule.fromSubjectCode}>${rule.toSubjectCode}`).join(' ')).toBe(listed)
  expect(readStored().join(' ')).toBe(`${stored} ${attached}`.trim())
  const events = books.readLogs('plCarryForward').map(({ event }) => event)
  expect(events).toEqual(attached ? ['auto_attach_rules ledger 1'] : [])
})

// The third case names 6001 alone, though 660201 has no rule of its own either: its ancestor 6602
// has one to hand down.
test.each([
  ['6001>4104 6001>4103 6602>4103', '末级结转来源科目 6001 名 同时配置了多个结转目标：4103 名、4104'],
  ['6001> 6602>4103', '请先为科目 6001 选择结转目标'],
  ['6602>4103', '以下损益科目尚未配置结转目标：6001 名'],
  ['6001>4104 6602>4103', '以下结转目标科目无效或不是允许的末级科目：6001 -> 4104'],
])('the rules %s refuse the preview of an empty month, and nothing is inherited', async (stored, message) => {
  setUp('4103 6001 6602 660201', stored)
  expect(await books.refuse(previewCarryForwardCommand, { period: '2026-01' })).toBe(
    `INTERNAL_ERROR ${message}`,
  )
})

// Saving hands nothing down: with a rule for 6602 alone, 660201 is still reported as missing.
// Target 9 is not in the chart, yet the cases that use it are refused for their sources, which
// shows that sources are judged first.
test.each([
  ['6001>410301 660201>410301 660201>9 6001>9', '损益科目 660201 重复配置了结转目标'],
  ['6602>410301', '以下损益科目尚未配置结转目标：6001 名、660201 名'],
  ['6999>9 6001>9 660201>9 6602>9', '以下结转来源科目无效或不是末级损益科目：6999、6602 名'],
  ['660201>4103 6001>1001', '以下结转目标科目无效或不是允许的末级科目：660201 -> 4103、6001 -> 1001'],
])('saving %s is refused', async (rules, message) => {
  setUp('1001 4103 410301 6001 6602 660201', '')
  expect(await books.refuse(saveCarryForwardRulesCommand, { rules: toRules(rules) })).toBe(
    `INTERNAL_ERROR ${message}`,
  )
})

test('a save replaces every rule, stale ones too, in the order of the codes', async () => {
  setUp('4103 6001 6602', '6999>4103 6001>4104')
  // The numeric code and the padded one are both accepted, and read back as 6602 and 4103.
  const rules = [{ fromSubjectCode: 6602, toSubjectCode: ' 4103 ' }, ...toRules('6001>4103')]
  expect(await books.run(saveCarryForwardRulesCommand, { rules })).toEqual({ savedCount: 2 })
  expect(readStored()).toEqual(['6001>4103', '6602>4103'])
  expect(books.readLogs('plCarryForward')).toEqual([
    { event: 'saveRules ledger 1', details: { savedCount: 2 } },
  ])
})
