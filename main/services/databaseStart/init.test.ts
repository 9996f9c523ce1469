/*
 * Starts the books on real SQLite files: new ones, ones already in use, ones of a newer version,
 * ones with damaged side files, and ones that several processes open at once. Each test has its
 * own folder and runtime context. The connection is shared by the whole module, so a test closes
 * it before it touches the files, or when the next start has to open them anew.
 */
import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { closeDatabase, getDatabase, getDatabasePath } from '../../database/connection.ts'
import { CURRENT_SCHEMA_VERSION } from '../../database/schema.ts'
import { explainError } from '../../runtime/explainError.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  setRuntimeContext,
} from '../../runtime/runtimeContext.ts'
import { LOCKED_PASSWORD_HASH, verifyPassword } from '../../security/password.ts'
import { initializeDatabase, reopenDatabase } from './init.ts'
import { InitialPasswordRequiredError } from './initialPassword.ts'

let appDataPath: string
let userDataPath: string

beforeEach(() => {
  appDataPath = createTemporaryFolder()
  userDataPath = join(appDataPath, 'zelk-app')
  // Replaces whatever is set on the machine that runs the tests; it would otherwise decide whether
  // a first start has to ask for a password.
  vi.stubEnv('ZELKACC_INITIAL_ADMIN_PASSWORD', '')
  setRuntimeContext(createNodeRuntimeContext({ appDataPath, isDevelopment: false }))
})
afterEach(() => {
  // A connection left open would carry this test's file into the next test, which has another
  // folder.
  closeDatabase()
  clearRuntimeContext()
  vi.unstubAllEnvs()
})

/**
 * The tests pick users by position and expect them in the order in which they were inserted.
 */
const readUsers = () =>
  getDatabase().prepare('SELECT username, password_hash AS hash, is_enabled AS isEnabled FROM users').all()
const readSettings = () => getDatabase().prepare('SELECT key, value FROM system_settings ORDER BY key').all()

test('new books wait for a password, then have an administrator and keep what is changed', () => {
  expect(() => initializeDatabase()).toThrow(InitialPasswordRequiredError)
  // The refused start closed the books, so this one opens them again and is refused for the same
  // reason. The message has to name the variable, as it may be all that a user gets to see.
  expect(() => initializeDatabase()).toThrow('ZELKACC_INITIAL_ADMIN_PASSWORD')
  initializeDatabase({ initialAdminPassword: '初始' })
  expect(getDatabase().prepare('PRAGMA user_version').get()!.user_version).toBe(CURRENT_SCHEMA_VERSION)
  expect(getDatabase().prepare('PRAGMA journal_mode').get()!.journal_mode).toBe('wal')
  // 2 is SQLite's FULL: the write-ahead log is synced at every commit, so a committed entry
  // outlasts a power cut.
  expect(getDatabase().prepare('PRAGMA synchronous').get()!.synchronous).toBe(2)
  const [admin] = readUsers()
  expect(verifyPassword('初始', admin!.hash as string)).toEqual({ valid: true, needsUpgrade: false })

  // Both values differ from what the seed writes. `INSERT OR IGNORE` has to keep the '1', and a
  // disabled admin still counts as present, so nobody is asked for a password.
  getDatabase().exec(`
    UPDATE system_settings SET value = '1' WHERE key = 'allow_same_maker_auditor';
    UPDATE users SET is_enabled = 0`)
  closeDatabase()
  // The first start opens the file anew, the second runs on the open connection. The second also
  // brings another password, which must not replace the stored hash: `seedAdminUser` returns as
  // soon as it finds the name.
  initializeDatabase()
  initializeDatabase({ initialAdminPassword: 'other' })
  expect(readUsers()).toEqual([{ ...admin, isEnabled: 0 }])
  expect(readSettings()).toEqual([
    { key: 'allow_same_maker_auditor', value: '1' },
    { key: 'wallpaper_path', value: '' },
  ])
})

test('books without admin: locked where another administrator can help, left for later in a replacement', () => {
  initializeDatabase({ initialAdminPassword: 'first' })
  // Leaves an enabled administrator who can sign in, but no user named admin. The seed then adds
  // admin with the locked hash instead of asking for a password.
  getDatabase().exec(`UPDATE users SET username = 'boss'`)
  initializeDatabase()
  const [, admin] = readUsers()
  expect(admin!.hash).toBe(LOCKED_PASSWORD_HASH)

  // Now no administrator is enabled. `every` is true for an empty list, so `chooseAdminHash` gets
  // past the locked account and asks for a password.
  getDatabase().exec(`DELETE FROM users WHERE username = 'admin'; UPDATE users SET is_enabled = 0`)
  expect(() => initializeDatabase()).toThrow(InitialPasswordRequiredError)
  // The same books open here because `reopenDatabase` passes `mayLackAdmin`; admin is left out,
  // and boss stays the only user.
  expect(reopenDatabase().isOpen).toBe(true)
  expect(readUsers()).toHaveLength(1)
  // The next ordinary start makes up for the missing admin. No option is given, so the password
  // comes from the environment.
  vi.stubEnv('ZELKACC_INITIAL_ADMIN_PASSWORD', 'from outside')
  initializeDatabase()
  expect(verifyPassword('from outside', readUsers()[1]!.hash as string).valid).toBe(true)
})

test('passwords that an old release stored as typed are hashed', () => {
  initializeDatabase({ initialAdminPassword: 'first' })
  getDatabase().exec(`
    INSERT INTO users (username, password_hash) VALUES ('old', '123456'), ('none', '')`)
  // Admin exists already, but the passwords are looked through at every start, so rows that were
  // added later are converted too.
  initializeDatabase()
  const [, old, none] = readUsers()
  expect(verifyPassword('123456', old!.hash as string)).toEqual({ valid: true, needsUpgrade: false })
  expect(none!.hash).toBe('')
})

test('books of a newer program are left as they are', () => {
  mkdirSync(userDataPath, { recursive: true })
  const path = getDatabasePath()
  new DatabaseSync(path).exec(`CREATE TABLE later (id); PRAGMA user_version = ${CURRENT_SCHEMA_VERSION + 1}`)
  // Bytes are compared, not rows, so that even a switch to write-ahead logging would show: SQLite
  // records that mode in the file's header.
  const before = readFileSync(path)
  for (const open of [getDatabase, initializeDatabase]) {
    expect(() => open()).toThrow(
      `不支持的数据库版本 ${CURRENT_SCHEMA_VERSION + 1}，当前程序最高支持 ${CURRENT_SCHEMA_VERSION}；禁止降级写入`,
    )
  }
  expect(readFileSync(path).equals(before)).toBe(true)
})

test.each([
  ['.switch-lock.sqlite', 0],
  ['.operations/execution-lock.sqlite', 0],
  ['.operations/journal.sqlite', 0],
  ['.operations/journal.sqlite', 4096],
])('a damaged %s (from byte %i on) is named, and the books open without it', (suffix, intactBytes) => {
  initializeDatabase({ initialAdminPassword: 'first' })
  const path = `${getDatabasePath()}${suffix}`
  // On closing, SQLite releases the side files, so they can be overwritten without a connection
  // still at work on them.
  closeDatabase()
  // Fills at least 4096 bytes, even where the real file is shorter, then puts back its first
  // `intactBytes`. With 4096 the SQLite header survives, so the file still passes for a database
  // at first sight and the damage shows only further in.
  const damaged = Buffer.alloc(Math.max(readFileSync(path).length, 4096), 'damaged')
  readFileSync(path).copy(damaged, 0, 0, intactBytes)
  writeFileSync(path, damaged)
  let failure: unknown
  try {
    initializeDatabase()
  } catch (error) {
    failure = error
  }
  expect(explainError(failure)).toBe(`文件已损坏：${path}。其中没有账目，请退出程序，把它移到别处后重试`)
  // Does what the message tells the user to do. The accounts are not in this file, so the user
  // must still be there afterwards.
  renameSync(path, `${path}.aside`)
  initializeDatabase()
  expect(readUsers()).toHaveLength(1)
})

test.each(['new books', 'current books', 'books of an older version in another place'])(
  'several starts at the same moment all succeed on %s',
  async (kind) => {
    if (kind !== 'new books') initializeDatabase({ initialAdminPassword: 'first' })
    const path = getDatabasePath()
    // When its last connection closes, SQLite moves the write-ahead log into the main file. That
    // is why copying this one file below is enough.
    closeDatabase()
    // The only books left now lie beside the `data` folder, so the four starts also compete in
    // `migrateOlderBooks`.
    if (kind.endsWith('another place')) {
      copyFileSync(path, join(userDataPath, 'zelk-accounting.db'))
      rmSync(join(userDataPath, 'data'), { recursive: true })
    }
    const go = join(appDataPath, 'go')
    // Imports and context come before `ready()`, so the slow part of each process is over before
    // the common signal. What remains to run side by side is the start itself.
    const code = `
      import { initializeDatabase } from './main/services/databaseStart/init.ts'
      import { createNodeRuntimeContext, setRuntimeContext } from './main/runtime/runtimeContext.ts'
      setRuntimeContext(createNodeRuntimeContext({ appDataPath: ${JSON.stringify(appDataPath)}, isDevelopment: false }))
      ready()
      waitForFile(${JSON.stringify(go)})
      initializeDatabase({ initialAdminPassword: 'first' })
      console.log('started')
      process.disconnect()`
    const starts = Array.from({ length: 4 }, () => startSecondProcess(code))
    await Promise.all(starts.map(({ ready }) => ready))
    writeFileSync(go, '')
    // A process prints its line only after its start has returned, so a single failure or lock
    // error changes the list.
    expect(await Promise.all(starts.map(({ ended }) => ended))).toEqual(Array(4).fill('started\n'))
    initializeDatabase()
    expect(readUsers()).toHaveLength(1)
    // Working files left behind would mean that one of the starts did not tidy up after itself.
    expect(
      readdirSync(join(userDataPath, 'data')).filter((name) => /incoming|write-test/.test(name)),
    ).toEqual([])
  },
)
