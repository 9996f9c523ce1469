/*
 * Checks which relative paths are accepted below a base folder, which are refused and with what
 * message. Each test works in a fresh temporary folder, because links and plain files are really
 * created there.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { requireStoredFilename, resolveContainedPath } from './containedPath.ts'

const NOT_RELATIVE = '仅允许受控相对路径，禁止绝对路径或混合分隔符'
const UNSAFE_NAME = '不安全的相对路径名称'
/**
 * toThrow looks for a part of the message; the path of the link follows this text.
 */
const THROUGH_LINK = '路径中不能有链接'

let base: string
beforeEach(() => {
  base = createTemporaryFolder()
})

// These come close to refused names: com10, console and nul1 only begin like Windows device names,
// and "..a" is not the parent folder.
test.each(['staging/file.txt', '.owner', 'com10/ name', 'console', 'nul1', '..a'])(
  '%j is accepted',
  (path) => {
    expect(resolveContainedPath(base, path)).toBe(join(base, path))
  },
)

// "C:a" is relative to the current folder of a drive, so it passes the test for absolute paths and
// fails as a name. An empty path splits into one empty segment.
test.each([
  [undefined, NOT_RELATIVE],
  ['a\\b', NOT_RELATIVE],
  ['/a', NOT_RELATIVE],
  ['C:/a', NOT_RELATIVE],
  ['C:a', UNSAFE_NAME],
  ['', UNSAFE_NAME],
  ['a//b', UNSAFE_NAME],
  ['a/', UNSAFE_NAME],
  ['a/../b', UNSAFE_NAME],
  ['./a', UNSAFE_NAME],
  ['con', UNSAFE_NAME],
  ['a/Nul.txt', UNSAFE_NAME],
  ['Com3.tar.gz', UNSAFE_NAME],
  ['a.', UNSAFE_NAME],
  ['a /b', UNSAFE_NAME],
  ['a\u0000', UNSAFE_NAME],
])('%j is refused', (path, message) => {
  expect(() => resolveContainedPath(base, path)).toThrow(message)
})

test('links are refused at, below and above the base', () => {
  mkdirSync(join(base, 'real/inner'), { recursive: true })
  // Windows creates a junction without special rights; other systems ignore the type.
  symlinkSync(join(base, 'real'), join(base, 'link'), 'junction')
  expect(() => resolveContainedPath(base, 'link')).toThrow(THROUGH_LINK)
  expect(() => resolveContainedPath(base, 'link/inner/new')).toThrow(THROUGH_LINK)
  expect(() => resolveContainedPath(join(base, 'link'), 'new')).toThrow(THROUGH_LINK)
  expect(() => resolveContainedPath(join(base, 'link/inner'), 'new')).toThrow(THROUGH_LINK)
  expect(resolveContainedPath(join(base, 'missing'), 'new')).toBe(join(base, 'missing/new'))
})

// Only a missing entry may end the search for links quietly.
test('a file in the place of a folder is an error of the file system', () => {
  writeFileSync(join(base, 'file'), '')
  expect(() => resolveContainedPath(base, 'file/new')).toThrow(expect.objectContaining({ code: 'ENOTDIR' }))
})

test('a stored file name has no folders', () => {
  requireStoredFilename('发票 1.pdf')
  expect(() => requireStoredFilename('a/b')).toThrow('stored_name 必须是纯文件名')
  expect(() => requireStoredFilename(7)).toThrow('stored_name 必须是纯文件名')
  // ".." contains no separator, so it is the check of the name that refuses it.
  expect(() => requireStoredFilename('..')).toThrow(UNSAFE_NAME)
})
