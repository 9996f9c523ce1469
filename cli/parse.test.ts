/*
 * Feeds whole command lines, split at single spaces, to the parser and checks what it keeps or
 * refuses.
 */
import { expect, test } from 'vitest'
import { parseCliArgs } from './parse.ts'

const words = (line: string) => line.split(' ')

// With `--x 1 --x --y --y 2` the second `--x` has a flag behind it, so true replaces '1'; `--y`
// goes from true to '2'. Likewise a last `--token` without a value clears the earlier one.
test.each([
  ['voucher list --ledgerId 3 --pretty', { outputMode: 'pretty', flags: { ledgerId: '3' } }],
  ['--pretty voucher list', { outputMode: 'pretty', flags: {} }],
  ['voucher --payload-stdin list file.json', { payloadStdin: true, flags: {} }],
  ['voucher list --amount -5 --all', { flags: { amount: '-5', all: true } }],
  ['voucher list --a=b --x 1 --x --y --y 2', { flags: { 'a=b': true, x: true, y: '2' } }],
  ['voucher list --__proto__ 1', { flags: Object.fromEntries([['__proto__', '1']]) }],
  ['voucher list --token a --token', { token: undefined }],
  ['voucher list --payload-json {} --payload-file a --encoding GBK', { payloadEncoding: 'gbk' }],
])('%s', (line, expected) => {
  const { flags, ...args } = parseCliArgs(words(line))
  expect({ ...args, flags: Object.fromEntries(flags) }).toMatchObject({
    domain: 'voucher',
    action: 'list',
    ...expected,
  })
})

// In the second line `voucher` is taken as the value of `--ledgerId`, which leaves `list` as the
// only word.
test.each([
  ['voucher', '命令格式错误，至少需要 <domain> <action>'],
  ['--ledgerId voucher list', '命令格式错误，至少需要 <domain> <action>'],
  ['voucher list --encoding --pretty', '--encoding 需要指定 auto、utf8 或 gbk'],
  ['voucher --encoding utf-8', '--encoding 仅支持 auto、utf8 或 gbk'],
])('%s is refused', (line, message) => {
  expect(() => parseCliArgs(words(line))).toThrow(message)
})
