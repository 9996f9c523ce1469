/*
 * Checks how the version of books is read from the file and its write-ahead log without touching
 * either, and how the temporary copies for this are made and removed. Each test gets its own
 * folder, with the books at its top and the system's temporary folder redirected into a subfolder.
 * That lets listCopies show exactly what a snapshot leaves behind. The tests for changing books
 * pass in their own copy functions to alter the log at a chosen moment.
 */
import { spawnSync } from 'node:child_process'
import {
  appendFileSync,
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { HEAD_ONLY } from './databaseHead.ts'
import { withDatabaseSnapshot } from './databaseSnapshot.ts'
import { CURRENT_SCHEMA_VERSION } from './schema.ts'
import { preflightDatabaseVersion } from './schemaVersion.ts'

const NEXT_VERSION = CURRENT_SCHEMA_VERSION + 1
/**
 * Has to match the program's message to the letter, as the tests compare the whole text.
 */
const refused = (version: number) =>
  `不支持的数据库版本 ${version}，当前程序最高支持 ${CURRENT_SCHEMA_VERSION}；禁止降级写入`

let folder: string
let books: string
const listCopies = () => readdirSync(join(folder, 'temporary'))

beforeEach(() => {
  folder = createTemporaryFolder()
  books = join(folder, 'books.db')
  mkdirSync(join(folder, 'temporary'))
  // Node takes its temporary folder from TMPDIR, or from TEMP or TMP on Windows, so all three are
  // set.
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) vi.stubEnv(name, join(folder, 'temporary'))
})

afterEach(() => {
  vi.unstubAllEnvs()
})

/** Books as a killed process leaves them: what it committed last lies only in the write-ahead log. */
function writeBooks({ inFile, inLog }: { inFile: number; inLog?: number }): void {
  const path = join(folder, 'source.db')
  const db = new DatabaseSync(path)
  db.exec(`PRAGMA journal_mode = WAL; CREATE TABLE t (x); PRAGMA user_version = ${inFile}`)
  // The blob spreads the file over many pages, and the checkpoint then moves everything into it
  // and empties the log. A version set after this stands in the log alone.
  db.exec('INSERT INTO t SELECT randomblob(200000); PRAGMA wal_checkpoint(TRUNCATE)')
  if (inLog !== undefined) db.exec(`PRAGMA user_version = ${inLog}`)
  // Copied while the connection is open: closing the last one would move the log into the file and
  // delete it.
  copyFileSync(path, books)
  if (inLog !== undefined) copyFileSync(`${path}-wal`, `${books}-wal`)
  db.close()
  for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true })
}

// The log wins over the file: with 6 in the file and 7 in the log, the books count as version 7
// and are refused.
test.each([
  { inFile: CURRENT_SCHEMA_VERSION, message: undefined },
  { inFile: NEXT_VERSION, message: refused(NEXT_VERSION) },
  { inFile: -1, message: refused(-1) },
  { inFile: 5, inLog: CURRENT_SCHEMA_VERSION, message: undefined },
  { inFile: CURRENT_SCHEMA_VERSION, inLog: NEXT_VERSION, message: refused(NEXT_VERSION) },
])('version $inFile in the file and $inLog in its log', ({ message, ...versions }) => {
  writeBooks(versions)
  // Keeps the names of all entries but the contents only of the books' own files. A changed byte
  // or a new file beside the books, such as an -shm, would show in the comparison.
  const readFolder = () =>
    readdirSync(folder).map((name) => [name, name.startsWith('books') && readFileSync(join(folder, name))])
  const before = readFolder()
  if (message) expect(() => preflightDatabaseVersion(books)).toThrow(new Error(message))
  else preflightDatabaseVersion(books)
  expect(readFolder()).toEqual(before)
  expect(listCopies()).toEqual([])
})

test('lets a missing and an empty file pass, and a first write that was cut off, but nothing else', () => {
  preflightDatabaseVersion(books)
  writeFileSync(books, '')
  preflightDatabaseVersion(books)
  // Zeros are neither an empty file nor a database header. They pass only once a journal with
  // content lies beside them, the sign of a write that was cut off.
  writeFileSync(books, Buffer.alloc(8192))
  expect(() => preflightDatabaseVersion(books)).toThrow()
  writeFileSync(`${books}-journal`, 'pages from before')
  preflightDatabaseVersion(books)
})

test('copies books with their log, and removes the copy also after an error', () => {
  writeBooks({ inFile: 1, inLog: 2 })
  const readVersion = (path: string) => {
    expect(path).not.toBe(books)
    const db = new DatabaseSync(path)
    const row = db.prepare('SELECT user_version, length(x) AS bytes FROM pragma_user_version, t').get()
    db.close()
    return { ...row }
  }
  // The version 2 comes from the log and the blob from the main file, so both must have been
  // copied together.
  expect(withDatabaseSnapshot(books, readVersion)).toEqual({ user_version: 2, bytes: 200_000 })
  const fail = () => {
    throw new Error('refused')
  }
  expect(() => withDatabaseSnapshot(books, fail)).toThrow('refused')
  expect(() => withDatabaseSnapshot(join(folder, 'none.db'), fail)).toThrow(
    '数据库源文件不存在，无法创建校验副本',
  )
  expect(listCopies()).toEqual([])
})

test('removes the copies that killed processes left behind, but none that is in use', () => {
  writeBooks({ inFile: CURRENT_SCHEMA_VERSION })
  // spawnSync returns after the child has ended, so this pid stands for a finished process. The
  // parent of the test process is still running and serves as the owner of the copy in use.
  const { pid: endedPid } = spawnSync(process.execPath, ['--version'])
  const inUse = `zelk-schema-preflight-${process.ppid}-x`
  for (const name of [`zelk-schema-preflight-${endedPid}-x`, inUse]) {
    mkdirSync(join(folder, 'temporary', name))
    writeFileSync(join(folder, 'temporary', name, 'database.sqlite'), 'books')
  }
  withDatabaseSnapshot(books, () => {})
  expect(listCopies()).toEqual([inUse])
})

// Half a record at the end of the log is ignored by SQLite, so one copy is enough and version 2
// stands. When the log vanishes, the copy is taken again and the file alone says 1.
test.each([
  {
    change: 'grows',
    changeLog: (log: string) => appendFileSync(log, 'half a record'),
    copies: 1,
    version: 2,
  },
  { change: 'vanishes', changeLog: (log: string) => rmSync(log), copies: 2, version: 1 },
])('tells the version while the log of another process $change', ({ changeLog, copies, version }) => {
  writeBooks({ inFile: 1, inLog: 2 })
  let copied = 0
  const copy = (fromPath: string, toPath: string) => {
    copied += 1
    // Interferes just before the first copy, so that a second attempt finds the books at rest.
    if (copied === 1) changeLog(fromPath)
    HEAD_ONLY.log.copy(fromPath, toPath)
  }
  const readVersion = (path: string) =>
    new DatabaseSync(path, { readOnly: true }).prepare('PRAGMA user_version').get()?.user_version
  const log = { ...HEAD_ONLY.log, copy }
  expect(withDatabaseSnapshot(books, readVersion, { ...HEAD_ONLY, log })).toBe(version)
  expect(copied).toBe(copies)
})

test('gives up after three attempts when the books never stand still', () => {
  writeBooks({ inFile: CURRENT_SCHEMA_VERSION })
  let attempts = 0
  // The digest is the full content, so one byte more is noticed. Each copy of the main file
  // lengthens the log, which spoils every attempt, and the inspecting callback is not reached.
  const copier = {
    digest: (path: string) => readFileSync(path, 'latin1'),
    copy(fromPath: string, toPath: string) {
      attempts += 1
      copyFileSync(fromPath, toPath)
      appendFileSync(`${books}-wal`, 'x')
    },
  }
  expect(() =>
    withDatabaseSnapshot(books, () => 'inspected', {
      main: copier,
      log: { ...copier, copy: copyFileSync },
    }),
  ).toThrow('数据库正在变化，无法取得稳定校验副本；请关闭其他实例后重试')
  expect([attempts, listCopies()]).toEqual([3, []])
})
