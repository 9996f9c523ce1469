/*
 * Runs `writeUserFile` against a real temporary folder that holds a small user data folder beside
 * the targets. The cases cover replacement, refused places and failures half-way, and they compare
 * folder listings as well as contents, so that a forgotten temporary file shows.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { writeUserFile } from './userFile.ts'

let folder: string
let runtime: { userDataPath: string }

beforeEach(() => {
  folder = createTemporaryFolder()
  runtime = { userDataPath: join(folder, 'data') }
  mkdirSync(runtime.userDataPath)
  writeFileSync(join(folder, 'data/books.db'), 'books')
})

test('replaces an earlier file, from a text or a stream, and makes its folders', async () => {
  // `data-2026` begins with the letters of `data` but lies beside it: the relative way is
  // `../data-2026/三月/a.txt`, so a plain prefix check would wrongly refuse it.
  const path = join(folder, 'data-2026/三月/a.txt')
  await writeUserFile(runtime, path, 'first')
  // This writer leaves the stream open, and `writeNewFile` ends it.
  await writeUserFile(runtime, path, async (stream) => void stream.write('second'))
  expect(readFileSync(path, 'utf8')).toBe('second')
  expect(readdirSync(join(path, '..'))).toEqual(['a.txt'])
})

test.each(['data/books.db', 'data/new/a.txt', 'other/../data/books.db', 'folder-link/books.db', 'file-link'])(
  'refuses %s, which lies among the user data',
  async (path) => {
    symlinkSync(join(folder, 'data'), join(folder, 'folder-link'))
    symlinkSync(join(folder, 'data/books.db'), join(folder, 'file-link'))
    // The path is put together as text, since `join` would fold `other/../data` before the tested
    // code sees it.
    await expect(writeUserFile(runtime, `${folder}/${path}`, 'x')).rejects.toMatchObject({
      code: 'VALIDATION_ERROR',
    })
    expect(readdirSync(runtime.userDataPath)).toEqual(['books.db'])
    expect(readFileSync(join(folder, 'data/books.db'), 'utf8')).toBe('books')
  },
)

test('never takes the place of a folder', async () => {
  mkdirSync(join(folder, 'a.txt'))
  await expect(writeUserFile(runtime, join(folder, 'a.txt'), 'x')).rejects.toThrow('同名的文件夹')
  await expect(writeUserFile(runtime, `${folder}/new/`, 'x')).rejects.toThrow('缺少文件名')
})

test.each([
  ['the writer fails', () => Promise.reject(new Error('broken'))],
  ['the disk fails under a waiting writer', (fail: () => void) => new Promise<void>(() => fail())],
])('keeps the earlier file and leaves no rest when %s', async (_, goOn) => {
  const path = join(folder, 'a.txt')
  writeFileSync(path, 'earlier')
  const writing = writeUserFile(runtime, path, (stream) => {
    stream.write('half')
    // In the second case the writer's promise never settles, so only the destroyed stream can end
    // the wait.
    return goOn(() => stream.destroy(new Error('broken')))
  })
  await expect(writing).rejects.toThrow('broken')
  expect(readFileSync(path, 'utf8')).toBe('earlier')
  expect(readdirSync(folder)).toEqual(['a.txt', 'data'])
})
