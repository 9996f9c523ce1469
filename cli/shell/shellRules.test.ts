/*
 * Pins down in tables how a typed line is understood: how it splits into words, which words name a
 * built-in, and how the shell's context fills a command's payload. The last table also fixes which
 * questions remain after that. Each row runs alone against pure inputs, so rows can be added or
 * moved freely.
 */
import { expect, test } from 'vitest'
import { applyInteractiveContext, getInteractivePromptPlan } from './completion.ts'
import { findBuiltinCall } from './shellBuiltins.ts'
import type { InteractiveShellState } from './shellState.ts'
import { tokenizeInteractiveLine } from './tokenize.ts'

// Quotes may open inside a word, and one left open runs to the end of the line. A backslash
// outside or inside quotes is dropped and keeps the next character, so `\d` gives `d` and `\\`
// gives one backslash. The wide blank U+3000 separates words too.
test.each([
  ['a "b c" d', ['a', 'b c', 'd']],
  ['ab"c d"e', ['abc de']],
  [String.raw`'it\'s' "a'b"`, ["it's", "a'b"]],
  ['"abc d', ['abc d']],
  ["x '' y\\", ['x', 'y']],
  [String.raw`C:\data\\p.json a\ b`, ['C:data\\p.json', 'a b']],
  ['\u3000选择账套\u30003 ', ['选择账套', '3']],
])('the words of %s', (line, tokens) => {
  expect(tokenizeInteractiveLine(line)).toEqual(tokens)
})

// An alias stands for its English words, so `上下文 clear` becomes `context clear`. Words are
// compared whole and with their case: `退出登录` is not `退出`, and `EXIT` is not `exit`.
test.each([
  ['选择账套 3', { name: 'use ledger', args: ['3'] }],
  ['上下文 clear', { name: 'context clear', args: [] }],
  ['context foo', { name: 'context', args: ['foo'] }],
  ['quit now', { name: 'exit', args: ['now'] }],
  ['退出登录', undefined],
  ['EXIT', undefined],
  ['unset foo', undefined],
])('%s as a built-in', (line, call) => {
  expect(findBuiltinCall(line.split(' '))).toEqual(call)
})

const NONE = { outputMode: 'pretty' } as const
const LEDGER = { ...NONE, ledgerId: 3 }
const BOTH = { ...LEDGER, period: '2024-02' }
/**
 * The whole month of the period in `BOTH`; 2024 is a leap year, hence the 29th.
 */
const FEBRUARY = { startDate: '2024-02-01', endDate: '2024-02-29' }
const DAYS = { startDate: '2024-01-10', endDate: '2024-01-20' }

// A malformed period gives way to the context's, but stays when the context has none. A voucher id
// or a date bound keeps the context's period out of `voucher list`. A lone start date is replaced
// by the full month, while a complete range stays. A password of `true` is asked for, an empty one
// is not.
test.each<[command: string, state: InteractiveShellState, typed: object, sent: object, asked: string[]]>([
  ['voucher list', BOTH, {}, { ledgerId: 3, period: '2024-02' }, []],
  ['voucher list', BOTH, { ledgerId: ' 5', period: '2024-13' }, { ledgerId: ' 5', period: '2024-02' }, []],
  ['voucher list', LEDGER, { period: '2024-13' }, { ledgerId: 3, period: '2024-13' }, []],
  ['voucher list', BOTH, { voucherId: '1' }, { ledgerId: 3, voucherId: '1' }, []],
  ['voucher list', BOTH, { dateFrom: '2024-01-10' }, { ledgerId: 3, dateFrom: '2024-01-10' }, []],
  ['voucher list', BOTH, { dateTo: '2024-01-10' }, { ledgerId: 3, dateTo: '2024-01-10' }, []],
  ['ledger periods', BOTH, { id: '2' }, { id: '2', ledgerId: '2' }, []],
  ['ledger periods', BOTH, { id: 'x' }, { id: 'x', ledgerId: 3 }, []],
  ['ledger periods', NONE, { ledgerId: 'x' }, { ledgerId: 'x' }, ['ledgerId']],
  ['period status', LEDGER, {}, { ledgerId: 3 }, ['period']],
  ['report list', BOTH, {}, { ledgerId: 3, periods: ['2024.02', '2024.02-2024.02'] }, []],
  [
    'report list',
    BOTH,
    { period: '2024-05', periods: ['a'] },
    { ledgerId: 3, periods: ['2024.05', '2024.05-2024.05'] },
    [],
  ],
  ['report list', BOTH, { periods: '2024.01-2024.06' }, { ledgerId: 3, periods: ['2024.01-2024.06'] }, []],
  ['report list', BOTH, { periods: ['2024-05'] }, { ledgerId: 3, periods: ['2024-05'] }, []],
  ['book subject-balances', BOTH, { startDate: '2024-01-10' }, { ledgerId: 3, ...FEBRUARY }, []],
  ['book subject-balances', BOTH, { ...DAYS, period: '2024-03' }, { ledgerId: 3, ...DAYS }, []],
  ['book subject-balances', LEDGER, {}, { ledgerId: 3 }, ['period']],
  ['book subject-balances', NONE, {}, {}, ['ledgerId']],
  ['voucher next-number', BOTH, {}, {}, []],
  [
    'auth login',
    NONE,
    { username: ' ', password: true },
    { username: ' ', password: true },
    ['username', 'password'],
  ],
  ['auth login', NONE, { username: 'li', password: '' }, { username: 'li', password: '' }, []],
])('%s in %j, typed with %j', (command, state, payload, sent, asked) => {
  const [domain, action] = command.split(' ') as [string, string]
  // The same order as in the shell: the context fills the payload first, and only what is still
  // lacking is asked.
  const prepared = applyInteractiveContext({ domain, action, payload }, state)
  expect(prepared.payload).toEqual(sent)
  expect(getInteractivePromptPlan(prepared)).toEqual(asked)
})
