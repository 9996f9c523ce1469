/*
 * Sends texts through both the recovery and the normalizing call, so that score and outcome are
 * checked together. A score adds up weights for signs of damage. From 8 on a text is refused,
 * unless another reading brings it lower.
 */
import { expect, test } from 'vitest'
import {
  looksLikeMojibake,
  MojibakeTextError,
  normalizeUserTextOrThrow,
  recoverMojibake,
} from './mojibake.ts'

test.each([
  ['', 0],
  ['rent 2025', 0],
  ['支付办公室租金', 0],
  ['锟斤拷', 6],
  ['\u0080', 4],
])('%j passes unchanged', (text, originalScore) => {
  const recovery = { text, recovered: false, suspicious: false, unrecoverable: false }
  expect(recoverMojibake(text)).toEqual({ ...recovery, originalScore, recoveredScore: originalScore })
  expect(normalizeUserTextOrThrow(text, { field: 'summary' })).toBe(text)
})

// The second text scores 2 × 20, and 10 more because Chinese stands beside two replacement
// characters; the third scores 4 × 20, and 6 for the run of four.
test.each([
  ['锟斤拷锟斤拷', 12],
  ['账\ufffd\ufffd', 50],
  ['\ufffd\ufffd\ufffd\ufffd', 86],
  ['\u0080\u0081', 8],
  ['\ue219', 14],
])('%j is refused', (text, originalScore) => {
  expect(looksLikeMojibake(text)).toBe(true)
  expect(recoverMojibake(text)).toMatchObject({ text, unrecoverable: true, originalScore })
  expect(() => normalizeUserTextOrThrow(text, { field: 'summary', label: '摘要' })).toThrow(
    '摘要疑似包含中文乱码，请将 payload JSON 保存为 UTF-8 编码，或使用 --encoding gbk/auto 后重试',
  )
})

// A score of 6 would pass as it is, but any score above 0 has the other reading tried, and 0 wins
// by more than 2.
test('UTF-8 that was read as GB18030 is read again', () => {
  expect(recoverMojibake('鍗曟嵁')).toMatchObject({ text: '单据', originalScore: 6, recoveredScore: 0 })
  expect(normalizeUserTextOrThrow('鍗曟嵁', { field: 'summary' })).toBe('单据')
})

test('a refusal shows the beginning of the text', () => {
  const refuse = () => normalizeUserTextOrThrow('\ufffd'.repeat(100), { field: 'entries[0].summary' })
  expect(refuse).toThrow(MojibakeTextError)
  expect(refuse).toThrow(
    expect.objectContaining({
      details: {
        field: 'entries[0].summary',
        label: 'entries[0].summary',
        receivedPreview: `${'\ufffd'.repeat(80)}...`,
        recoveredPreview: null,
        suggestion: expect.stringContaining('Out-File -Encoding UTF8'),
      },
    }),
  )
})
