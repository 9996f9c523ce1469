/*
 * Runs the switch of the books on small text files and cuts it off after each possible number of
 * changes to the disk, then lets the recovery settle what is left. The result must be wholly old
 * or wholly new. The other tests cover switches that fail with an error and recovery folders that
 * must not be touched.
 */
import fs, { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { crashAfterChanges } from '../../../test/support/diskCrash.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { recoverDatabaseFileSwitch, switchDatabaseFile } from './databaseFileSwitch.ts'

const GENERATION = '0b0c7a3e-5f0e-4c55-9d0a-2f7c8f6f3a11'
const BEFORE = { 'books.db': 'old books', 'books.db-wal': 'old log' }
/**
 * The old log must be gone, as it does not belong to the new books.
 */
const AFTER = { 'books.db': 'new books', [`import-assets/${GENERATION}/invoice.pdf`]: 'invoice' }

let folder: string
const databasePath = () => join(folder, 'books.db')

beforeEach(() => {
  folder = createTemporaryFolder()
})

function write(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
}

/** All files beside the books but the lock and what the caller had prepared. */
function readFiles(): Record<string, string> {
  // Only files count, so empty folders left behind do not show. Files inside the recovery folder
  // do show, since "prepared" is filtered out only at the start of the path.
  const names = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .filter((name) => !/switch-lock|^prepared/.test(name))
  return Object.fromEntries(names.map((name) => [name, readFileSync(join(folder, name), 'utf8')]))
}

function runSwitch(): void {
  switchDatabaseFile(join(folder, 'prepared.db'), databasePath(), {
    preparedPath: join(folder, 'prepared-assets'),
    generation: GENERATION,
  })
}

/**
 * Removes everything, the lock and a recovery folder included, so that each round starts from the
 * same state; writing creates the folder again.
 */
function prepareSwitch(): void {
  rmSync(folder, { recursive: true })
  write({ ...BEFORE, 'prepared.db': 'new books', 'prepared-assets/invoice.pdf': 'invoice' })
}

test('a kill at any moment leaves the old files or the new ones, and nothing else', () => {
  const outcomes: string[] = []
  // Each round allows one change more than the last, until the switch runs through without being
  // cut off.
  for (let changes = 0; ; changes += 1) {
    prepareSwitch()
    const crashed = crashAfterChanges(changes, runSwitch)
    recoverDatabaseFileSwitch(databasePath())
    const isNew = readFileSync(databasePath(), 'utf8') === 'new books'
    expect(readFiles(), `after ${changes} changes`).toEqual(isNew ? AFTER : BEFORE)
    expect(readdirSync(folder)).not.toContain('books.db.recovery')
    outcomes.push(isNew ? 'new' : 'old')
    if (!crashed) break
  }
  // There is one turning point: once a round ends with the new files, no later round may fall back
  // to the old ones.
  expect(outcomes.join(' ')).toMatch(/^(old ){20,}(new ){5,}new$/)

  // The index equals the number of changes, so this is the last moment at which recovery still
  // goes back. With 20 old rounds it is 19. The new file is already in place by then, so there is
  // the most to restore.
  const untilCommit = outcomes.lastIndexOf('old')
  for (let changes = 0, crashed = true; crashed; changes += 1) {
    prepareSwitch()
    crashAfterChanges(untilCommit, runSwitch)
    expect(readFileSync(databasePath(), 'utf8')).toBe('new books')
    // The recovery is itself cut off after each number of changes; a second one must still finish
    // the way back.
    crashed = crashAfterChanges(changes, () => recoverDatabaseFileSwitch(databasePath()))
    recoverDatabaseFileSwitch(databasePath())
    expect(readFiles(), `restoring cut off after ${changes} changes`).toEqual(BEFORE)
  }
})

test('a switch that cannot be done changes nothing and says why', () => {
  prepareSwitch()
  write({ [`import-assets/${GENERATION}/earlier.pdf`]: 'earlier' })
  const files = readFiles()
  expect(runSwitch).toThrow('导入资产批次已存在')
  expect(() =>
    switchDatabaseFile(join(folder, 'prepared.db'), databasePath(), {
      preparedPath: join(folder, 'prepared-assets'),
      generation: GENERATION.toUpperCase(),
    }),
  ).toThrow('无效的导入资产批次')
  expect(readFiles()).toEqual(files)
  // readFiles hides the prepared files, so this checks separately that the caller's attachments
  // were not moved away.
  expect(readdirSync(folder)).toContain('prepared-assets')
})

test('books that another program holds open stay as they are, and need no recovery', () => {
  prepareSwitch()
  const { renameSync } = fs
  // Only the rename onto the books fails. By then the old log is deleted and the attachments have
  // moved, so both must be taken back, and the refusal still holds while that happens.
  fs.renameSync = (from, to) => {
    if (to !== databasePath()) return renameSync(from, to)
    throw Object.assign(new Error('held open'), { code: 'EPERM', syscall: 'rename', path: from })
  }
  // Carries the replaced function over to modules that import renameSync by name.
  syncBuiltinESMExports()
  onTestFinished(() => {
    fs.renameSync = renameSync
    syncBuiltinESMExports()
  })
  // The error thrown above names the prepared file; the switch must report the books instead, as
  // they are what is held open.
  expect(runSwitch).toThrow(expect.objectContaining({ code: 'EPERM', path: databasePath() }))
  expect(readFiles()).toEqual(BEFORE)
})

const OWNER = 'zelk-database-switch-v1'
/**
 * States that only the main file existed before, so the recovery expects main.original and no copy
 * of a log.
 */
const JOURNAL = { version: 1, original: { main: true, wal: false, shm: false } }

// Each case gives the files in the recovery folder and the start of the message. A folder that
// cannot be understood completely must stay as it is, because it may hold the only copy of the old
// books.
test.each<[string, Record<string, string>, string]>([
  ['of somebody else', { 'main.original': 'x' }, '恢复目录所有权未知，已保留：'],
  ['with an empty marker and content', { owner: '', 'main.original': 'x' }, '恢复目录所有权未知，已保留：'],
  ['with an unknown file', { owner: OWNER, 'notes.txt': 'x' }, '恢复目录包含未知文件，已保留：'],
  ['without a copy', { owner: OWNER, 'journal.json': JSON.stringify(JOURNAL) }, '恢复点文件缺失：main'],
  [
    'of a later version',
    { owner: OWNER, 'main.original': 'x', 'journal.json': JSON.stringify({ ...JOURNAL, version: 2 }) },
    '恢复点清单无效，禁止打开数据库：',
  ],
  [
    'that names a path as its attachments',
    {
      owner: OWNER,
      'main.original': 'x',
      'journal.json': JSON.stringify({ ...JOURNAL, assetGeneration: '../..' }),
    },
    '无效的导入资产批次',
  ],
])('a recovery folder %s stops the opening and stays', (_case, entries, message) => {
  write({ 'books.db': 'books' })
  write(
    Object.fromEntries(Object.entries(entries).map(([name, text]) => [`books.db.recovery/${name}`, text])),
  )
  const files = readFiles()
  expect(() => recoverDatabaseFileSwitch(databasePath())).toThrow(message)
  expect(readFiles()).toEqual(files)
})
