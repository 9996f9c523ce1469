/*
 * Checks the digest, the cleaning of names, the numbering of folders and the timestamp by their
 * results, on real files where the disk matters.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import {
  buildTimestampToken,
  buildUniqueDirectoryPath,
  computeFileSha256,
  sanitizePathSegment,
} from './fileIntegrity.ts'

let folder: string
beforeEach(() => {
  folder = createTemporaryFolder()
})

test('the digest covers a file of several chunks', () => {
  // With chunks of 1,048,576 bytes this makes two full reads and one of 402,848. The seven-byte
  // word does not divide a chunk evenly, so the full chunks differ and a mixed-up order would
  // show.
  const content = Buffer.alloc(2_500_000, 'voucher')
  writeFileSync(join(folder, 'book'), content)
  expect(computeFileSha256(join(folder, 'book'))).toBe(createHash('sha256').update(content).digest('hex'))
  expect(() => computeFileSha256(join(folder, 'missing'))).toThrow(
    expect.objectContaining({ code: 'ENOENT' }),
  )
})

// Forbidden signs go first, so a tab becomes "_" and not a space; dots and spaces at the end go
// last.
test.each([
  ['  2024年 / 账套. ', '2024年 _ 账套'],
  ['报表:2024/01', '报表_2024_01'],
  ['甲\u3000\u3000乙', '甲 乙'],
  ['甲\t乙\u001f', '甲_乙_'],
  ['...', '未命名'],
  ['甲 . .', '甲'],
])('the name %j becomes %j', (text, segment) => {
  expect(sanitizePathSegment(text)).toBe(segment)
})

test('a taken folder name gets the next free number', () => {
  expect(buildUniqueDirectoryPath(folder, 'x')).toBe(join(folder, 'x'))
  mkdirSync(join(folder, 'x'))
  // A plain file takes a name just as a folder does.
  writeFileSync(join(folder, 'x_2'), '')
  expect(buildUniqueDirectoryPath(folder, 'x')).toBe(join(folder, 'x_3'))
  mkdirSync(join(folder, '未命名'))
  expect(buildUniqueDirectoryPath(folder, '. .')).toBe(join(folder, '未命名_2'))
})

test('a timestamp token is local time with leading zeros', () => {
  // Months count from 0 in `Date`, so 2 gives 03.
  expect(buildTimestampToken(new Date(2025, 2, 7, 9, 5, 2))).toBe('20250307-090502')
  expect(buildTimestampToken(new Date(2024, 11, 31, 23, 59, 59))).toBe('20241231-235959')
})
