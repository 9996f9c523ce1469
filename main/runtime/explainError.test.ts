/*
 * Provokes failures of files and databases and compares what explainError makes of them with the
 * sentence meant for the user. Some rows run real operations in a temporary folder, others throw a
 * made-up error with the fields that explainError reads.
 */
import { linkSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { explainError } from './explainError.ts'
import { blameDatabaseFile } from './sqliteErrors.ts'

const fail = (code: string, fields: object) => () => {
  throw Object.assign(new Error(`${code}: failed`), { code, ...fields })
}

// An @ in the expected text stands for the temporary folder. For file/a/b the answer is @/file,
// because the search climbs from the path to the first entry that exists.
test.each<[string, (folder: string) => void, string]>([
  [
    'a name that is taken',
    (folder) => linkSync(`${folder}/file`, `${folder}/taken`),
    '同名文件或文件夹已存在：@/taken',
  ],
  [
    'a folder below a file',
    (folder) => mkdirSync(`${folder}/file/a/b`, { recursive: true }),
    '不是文件夹：@/file',
  ],
  ['a folder in the place of a file', (folder) => mkdirSync(`${folder}/file`), '不是文件夹：@/file'],
  [
    'a database in a missing folder',
    (folder) => new DatabaseSync(`${folder}/missing/books.db`),
    '无法打开数据库文件，请检查它是否存在及其权限：@/missing/books.db',
  ],
  [
    'a disk without hard links',
    fail('EPERM', { syscall: 'link', path: '/usb/operation/export', dest: '/usb/log.csv' }),
    '这个磁盘不支持所需的写入方式（U 盘常用的 FAT、exFAT 格式即是如此），请先保存到本机磁盘，再复制过去：/usb/log.csv',
  ],
  [
    'a disk that is gone',
    fail('ENODEV', { syscall: 'open', path: '/usb/a' }),
    '磁盘或网络位置已断开：/usb/a',
  ],
  [
    'an unknown trouble',
    fail('EREMOTE', { syscall: 'open', path: '/share/a' }),
    '无法读写（EREMOTE）：/share/a',
  ],
  ['what is no trouble of the disk', fail('ECONNREFUSED', { syscall: 'connect' }), 'ECONNREFUSED: failed'],
])('%s is told in the words of the user', (_, action, text) => {
  const folder = createTemporaryFolder()
  for (const name of ['file', 'taken']) writeFileSync(join(folder, name), '')
  // If the action throws nothing this stays undefined, and the fallback text of explainError
  // matches no row.
  let failure: unknown
  try {
    action(folder)
  } catch (error) {
    // Only SQLite errors get this path; those of the file system keep their own.
    failure = blameDatabaseFile(error, `${folder}/missing/books.db`)
  }
  expect(explainError(failure)).toBe(text.replace('@', folder))
})
