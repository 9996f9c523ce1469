/*
 * Checks how a payload is put together from a file, standard input, JSON text and flags. The first
 * tests cover decoding and the repair of garbled text with its warnings; the later ones cover
 * which source wins, how flags are laid over it, and what a failure tells.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { createSuiteFolder } from '../../test/support/temporaryFolder.ts'
import type { PayloadEncoding } from '../parse.ts'
import { resolveCliPayloadWithWarnings } from './payload.ts'
import type { CliPayloadInput } from './payloadSources.ts'

const folder = createSuiteFolder()

const RECOVERED = 'PAYLOAD_MOJIBAKE_RECOVERED'
const SUSPECTED = 'PAYLOAD_MOJIBAKE_SUSPECTED'
/**
 * GB18030 holds all of GBK, so its encoder also serves for the GBK cases.
 */
const gbk = (value: unknown) => iconv.encode(JSON.stringify(value), 'gb18030')
const utf8 = (value: unknown) => Buffer.from(JSON.stringify(value))

const resolve = (input: Partial<CliPayloadInput>, flags: Record<string, string | true> = {}) =>
  resolveCliPayloadWithWarnings({ ...input, flags: new Map(Object.entries(flags)) })

test.each<[string, Buffer, PayloadEncoding, unknown, [string, object][]]>([
  ['clean UTF-8', utf8({ name: '华创商贸' }), 'auto', { name: '华创商贸' }, []],
  ['a rare name', utf8({ name: '瀵江商贸' }), 'auto', { name: '瀵江商贸' }, []],
  ['a byte-order mark', Buffer.from('\ufeff{"a":1}'), 'auto', { a: 1 }, []],
  [
    'GBK',
    gbk({ name: '华创商贸' }),
    'auto',
    { name: '华创商贸' },
    [[RECOVERED, { selectedEncoding: 'gb18030' }]],
  ],
  [
    'GBK whose last byte would escape the quote',
    gbk({ name: '俓' }),
    'auto',
    { name: '俓' },
    [[RECOVERED, { selectedEncoding: 'gb18030' }]],
  ],
  ['GBK as told', gbk({ name: '华创商贸' }), 'gbk', { name: '华创商贸' }, []],
  [
    'GBK told to be UTF-8',
    gbk({ n: '账' }),
    'utf8',
    { n: expect.stringContaining('\ufffd') },
    [[SUSPECTED, { encoding: 'utf8', textScore: 100 }]],
  ],
  [
    'texts that were garbled before',
    utf8({ a: ['鍗曟嵁'], b: '\ufffd\ufffd' }),
    'auto',
    { a: ['单据'], b: '\ufffd\ufffd' },
    [
      [RECOVERED, { encoding: 'auto', recoveredTextFields: 1 }],
      [SUSPECTED, { encoding: 'auto', suspectedTextFields: 1 }],
    ],
  ],
])('reads %s', async (_, payloadStdinBuffer, payloadEncoding, payload, warnings) => {
  const resolution = await resolve({ payloadStdinBuffer, payloadEncoding })
  expect(resolution.payload).toEqual(payload)
  // The number and order of the warnings must match exactly; their other members may vary.
  expect(resolution.warnings).toEqual(
    warnings.map(([code, details]) =>
      expect.objectContaining({ code, details: expect.objectContaining(details) }),
    ),
  )
})

// Flags win over members of the same name: a becomes '3' while b stays 2. The text ' false '
// becomes false, but ' 12 ' stays text, spaces included. JSON from standard input wins over
// `payloadJson`.
test.each<[Partial<CliPayloadInput>, Record<string, string | true>, unknown]>([
  [{}, {}, undefined],
  [
    {},
    { ledgerId: '3', all: true, off: ' false ', n: ' 12 ' },
    { ledgerId: '3', all: true, off: false, n: ' 12 ' },
  ],
  [{ payloadJson: '{"a":1,"b":2}' }, { a: '3' }, { a: '3', b: 2 }],
  [{ payloadJson: '"text"' }, {}, 'text'],
  [{ payloadJson: '{"a":1}', payloadStdinJson: '{"a":2}' }, {}, { a: 2 }],
  [{ payloadJson: '', payloadFile: '' }, {}, undefined],
])('%j with flags %j', async (input, flags, payload) => {
  expect((await resolve(input, flags)).payload).toEqual(payload)
})

// The garbled text and the flag take the object through both repair and merging. A copy made by
// plain assignment would change its prototype there and lose the key.
test('a member named __proto__ stays a plain member', async () => {
  const { payload } = await resolve(
    { payloadJson: '{"__proto__":{"isAdmin":true},"a":"鍗曟嵁"}' },
    { b: '1' },
  )
  expect(Object.getPrototypeOf(payload)).toBe(Object.prototype)
  expect(Object.keys(payload as object)).toEqual(['__proto__', 'a', 'b'])
})

test('the file wins over other sources, and its failures name it', async () => {
  const payloadFile = join(folder, 'payload.json')
  writeFileSync(payloadFile, '{"a":1}')
  expect((await resolve({ payloadFile, payloadJson: '{}' })).payload).toEqual({ a: 1 })

  // UTF-16 puts a zero byte behind each of these characters, so neither attempted encoding yields
  // valid JSON.
  writeFileSync(payloadFile, Buffer.from('{"a":1}', 'utf16le'))
  const paths = { payloadFile, resolvedPayloadFile: payloadFile }
  await expect(resolve({ payloadFile })).rejects.toMatchObject({
    message: expect.stringMatching(/^解析 payload 文件 失败：./),
    details: { encoding: 'auto', attemptedEncodings: ['utf8', 'gb18030'], ...paths },
  })
  // A folder cannot be read as a file, so this fails before any decoding.
  await expect(resolve({ payloadFile: folder })).rejects.toMatchObject({
    code: 'VALIDATION_ERROR',
    message: expect.stringMatching(/^读取 payload 文件失败：./),
    details: { payloadFile: folder, resolvedPayloadFile: folder },
  })
})

// The parser's message may quote the source text. It is cut after the token where a password is in
// the text, and kept whole otherwise.
test.each([
  ['{"username":"li","password":geheim}', "解析 payload JSON 失败：Unexpected token 'g'"],
  ['{"n":x}', expect.stringContaining('{"n":x}')],
])('the fault in %s is told without a password', async (payloadJson, message) => {
  await expect(resolve({ payloadJson })).rejects.toMatchObject({ message })
})

// Null is reported as 'object', as `typeof` has it, whereas an array gets a name of its own.
test.each([
  ['[1]', 'array'],
  ['null', 'object'],
  ['3', 'number'],
])('flags cannot be laid over %s', async (payloadJson, payloadType) => {
  await expect(resolve({ payloadJson }, { a: '1' })).rejects.toMatchObject({ details: { payloadType } })
})
