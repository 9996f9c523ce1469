/*
 * Runs the search for the primary database on real files in a temporary folder, where short texts
 * stand in for databases because only names, times and contents matter here. The tests cover which
 * older database is copied in, what remains after a kill or a change in the middle of the copy,
 * and which places are refused. The refusals are compared by their message, because it has to name
 * the path that the user must put right.
 */
import fs, {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { crashAfterChanges } from '../../test/support/diskCrash.ts'
import { startSecondProcess } from '../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { readByScanner } from '../../test/support/virusScanner.ts'
import { ensurePrimaryDatabasePath } from './databaseLocation.ts'

const NAME = 'zelk-accounting.db'
let root: string
let userDataPath: string
let options: { userDataPath: string; isDevelopment: boolean; installDirectory: string }
const target = () => join(userDataPath, 'data', NAME)

beforeEach(() => {
  root = createTemporaryFolder()
  userDataPath = join(root, 'user')
  options = { userDataPath, isDevelopment: false, installDirectory: join(root, 'install') }
})

/**
 * The time is set by hand, in seconds, because the choice between older databases depends on it
 * and files written in quick succession could hardly be told apart.
 */
function write(path: string, text: string, changedAt = 1000): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  utimesSync(path, changedAt, changedAt)
}

/**
 * The user's main file stays at 500, older than any installation used here, so only the time of
 * its log can make the user's database win. The installation's database has no companion files.
 */
function writeOlderDatabases(changes: { user: number; install: number }): void {
  write(join(userDataPath, NAME), 'of the user', 500)
  write(join(userDataPath, `${NAME}-wal`), 'log of the user', changes.user)
  write(join(userDataPath, `${NAME}-journal`), 'what takes back half a change', 500)
  write(join(root, 'install', 'data', NAME), 'of the installation', changes.install)
}

// The log counts: 2000 beats 1000 although the main file says 500. At a tie of 1000 the user's
// database wins, and at 1000 against 2000 the installation's.
test.each([
  [{ user: 2000, install: 1000 }, 'of the user', ['', '-wal', '-journal']],
  [{ user: 1000, install: 1000 }, 'of the user', ['', '-wal', '-journal']],
  [{ user: 1000, install: 2000 }, 'of the installation', ['']],
])('of older databases changed at %j the newest is copied in', (changes, content, members) => {
  writeOlderDatabases(changes)
  // A log or journal without its database. If it survived beside the copied file, SQLite could
  // apply foreign pages to the books; in the third case both must be gone.
  for (const suffix of ['-wal', '-journal']) write(target() + suffix, 'left over')
  const location = ensurePrimaryDatabasePath(options)
  expect(location).toEqual({
    targetPath: target(),
    targetDirectory: join(userDataPath, 'data'),
    legacyPath: members.length > 1 ? join(userDataPath, NAME) : join(root, 'install', 'data', NAME),
    migrated: true,
    migratedFiles: members.map((suffix) => target() + suffix),
  })
  expect(readFileSync(target(), 'utf8')).toBe(content)
  // Files ending in .sqlite are left out, as the switch lock beside the database is one of them.
  expect(
    readdirSync(join(userDataPath, 'data'))
      .filter((name) => !name.endsWith('.sqlite'))
      .sort(),
  ).toEqual(members.map((suffix) => NAME + suffix).sort())
  // Once the target exists, the older databases are no longer considered.
  expect(ensurePrimaryDatabasePath(options)).toMatchObject({ legacyPath: null, migrated: false })
})

test('a kill while an older database is copied in leaves no half of it', () => {
  // Kills the copying after 0 changes to the disk, then after 1, 2 and so on, until a run gets
  // through uninterrupted. So every point of interruption is tried without knowing their number.
  for (let changes = 0, crashed = true; crashed; changes += 1) {
    rmSync(userDataPath, { recursive: true, force: true })
    writeOlderDatabases({ user: 2000, install: 1000 })
    crashed = crashAfterChanges(changes, () => ensurePrimaryDatabasePath(options))
    // The next start has to finish or repeat what the killed one left. A main file without its log
    // would lack the latest vouchers.
    ensurePrimaryDatabasePath(options)
    const files = [target(), `${target()}-wal`].map((path) => readFileSync(path, 'utf8'))
    expect(files, `after ${changes} changes`).toEqual(['of the user', 'log of the user'])
  }
})

test('a database that the older version still writes to is not copied in', () => {
  writeOlderDatabases({ user: 2000, install: 1000 })
  const copy = fs.copyFileSync
  onTestFinished(() => {
    fs.copyFileSync = copy
    syncBuiltinESMExports()
  })
  // Each copy is followed by a write to the source, as if the older program had saved just then.
  // Length and time both differ from what they were before the copy.
  fs.copyFileSync = (from, to) => {
    copy(from, to)
    write(join(userDataPath, NAME), 'of the user, one voucher later', 3000)
  }
  // Named imports from node:fs see the replaced function only after this call; the same holds for
  // putting the original back.
  syncBuiltinESMExports()
  expect(() => ensurePrimaryDatabasePath(options)).toThrow('原数据库正在被使用')
  expect(fs.existsSync(target())).toBe(false)
})

test('a development run has its own place and looks at no other', () => {
  write(join(root, 'install', 'data', NAME), 'of the installation')
  const location = ensurePrimaryDatabasePath({ ...options, isDevelopment: true })
  expect(location).toMatchObject({ targetPath: join(userDataPath, NAME), migrated: false })
})

test('a folder that cannot be written is named', () => {
  // A file in the folder's place makes creating the data folder fail even for root, whom
  // permission bits would not stop.
  write(userDataPath, 'a file in the place of the folder')
  expect(() => ensurePrimaryDatabasePath(options)).toThrow(
    `数据库目录不可写：${join(userDataPath, 'data')}。请检查当前用户数据目录权限，例如 %APPDATA%\\zelk-app。`,
  )
})

test('a virus scanner that reads the file written to try the folder does not bar the start', () => {
  readByScanner('rmSync')
  ensurePrimaryDatabasePath(options)
  // The trial file is gone again, and no empty database was created in passing.
  expect(readdirSync(join(userDataPath, 'data'))).toEqual([])
})

test.each(['data', `data/${NAME}`])(
  'books behind a link at %s are refused, and nothing is touched',
  (name) => {
    write(target(), 'the books')
    const [link, elsewhere] = [join(userDataPath, name), join(root, 'elsewhere')]
    // The real folder or file moves away and a link takes its place, so the books remain reachable
    // and only the link itself can be the reason for refusal.
    renameSync(link, elsewhere)
    symlinkSync(elsewhere, link)
    const before = readdirSync(root, { recursive: true })
    expect(() => ensurePrimaryDatabasePath(options)).toThrow(`不能通过链接打开账簿：${link}。`)
    expect(readdirSync(root, { recursive: true })).toEqual(before)

    // Now the link leads nowhere. This needs its own message, since a plain existence check would
    // report the books as missing.
    renameSync(elsewhere, join(root, 'disconnected'))
    expect(() => ensurePrimaryDatabasePath(options)).toThrow(`链接所指的位置不存在：${link}。`)
  },
)

test('write-protected books are refused by name until the protection is gone', async () => {
  const paths = ['', '-wal', '.switch-lock.sqlite'].map((suffix) => target() + suffix)
  for (const path of paths) write(path, 'the books')
  // Root may write to read-only files, so the rights are dropped, and in a process of its own to
  // leave the test runner's untouched. One file at a time is protected; the second open is not
  // caught, so it must succeed once the protection is lifted.
  const { ended } = startSecondProcess(`
    import { chmodSync } from 'node:fs'
    import { ensurePrimaryDatabasePath } from './main/database/databaseLocation.ts'
    dropRootRights(${JSON.stringify([root, userDataPath, dirname(target()), ...paths])})
    const open = () => ensurePrimaryDatabasePath(${JSON.stringify(options)})
    for (const path of ${JSON.stringify(paths)}) {
      chmodSync(path, 0o444)
      try { open() } catch (error) { console.log(error.message) }
      chmodSync(path, 0o644)
      open()
    }
    process.disconnect()`)
  expect(await ended).toBe(
    paths.map((path) => `账簿文件不能写入：${path}。请取消它的只读属性，或检查权限后重试。\n`).join(''),
  )
})
