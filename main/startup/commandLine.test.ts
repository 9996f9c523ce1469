/*
 * Starts the program as real child processes, by the bare command line and by the desktop
 * executable with --cli, and checks exit code, output and errors. All processes share one data
 * folder, so the order of the tests matters: the first needs it without books, the second creates
 * them by logging in and then fills them with users.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createSuiteFolder } from '../../test/support/temporaryFolder.ts'

const root = resolve(import.meta.dirname, '../..')
const appData = createSuiteFolder()

const DESKTOP = ['main/start.ts', '--cli']
const LOGIN = ['auth', 'login', '--username', 'admin', '--password', 'geheim']

function start(words: string[], initialPassword = '') {
  // The entry paths are relative, hence the fixed working directory. The variables listed after
  // the inherited ones replace those of the same name.
  return spawn(process.execPath, words, {
    cwd: root,
    env: {
      ...process.env,
      NODE_OPTIONS: '',
      // The desktop has a variable for the place of its data, the bare command line takes the system's.
      ZELKACC_E2E_APPDATA_PATH: appData,
      XDG_CONFIG_HOME: appData,
      APPDATA: appData,
      HOME: appData,
      ZELKACC_INITIAL_ADMIN_PASSWORD: initialPassword,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
}

async function finish(child: ReturnType<typeof start>) {
  // Output is read while waiting, not afterwards: a full pipe would block the child, and "close"
  // comes only once its streams have ended.
  const [[exitCode], stdout, stderr] = await Promise.all([
    once(child, 'close'),
    text(child.stdout),
    text(child.stderr),
  ])
  return { exitCode, stdout, stderr }
}

test.each([[['cli/index.ts']], [DESKTOP]])('%j cannot open new books without a password', async (entry) => {
  const { exitCode, stdout, stderr } = await finish(start([...entry, ...LOGIN]))
  // A failure leaves stdout empty and puts its JSON on stderr, so a script never takes an error
  // for a result.
  expect([exitCode, stdout]).toEqual([10, ''])
  expect(JSON.parse(stderr).error).toEqual({
    code: 'INTERNAL_ERROR',
    message: expect.stringContaining('ZELKACC_INITIAL_ADMIN_PASSWORD'),
    details: null,
  })
})

test('a long answer reaches a slow reader whole, and one that leaves early is no failure', async () => {
  // This login creates the database file that addUsers opens next.
  expect(await finish(start([...DESKTOP, ...LOGIN], 'geheim'))).toMatchObject({ exitCode: 0, stderr: '' })
  addUsers(4000)

  const slow = start([...DESKTOP, 'auth', 'list-users', '--pretty'])
  await once(slow.stdout, 'readable')
  // Nobody reads on during this pause, so the child must hold back the rest of its answer and not
  // exit before it is written.
  await setTimeout(300)
  const { exitCode, stdout } = await finish(slow)
  expect(exitCode).toBe(0)
  // The 4000 added users and the admin.
  expect(JSON.parse(stdout)).toHaveLength(4001)

  const abandoned = start([...DESKTOP, 'auth', 'list-users'])
  await once(abandoned.stdout, 'readable')
  // Further writes of the child now meet a closed pipe, which must show neither in its exit code
  // nor on stderr.
  abandoned.stdout.destroy()
  const [[code], stderr] = await Promise.all([once(abandoned, 'exit'), text(abandoned.stderr)])
  expect([code, stderr]).toEqual([0, ''])
}, 60_000)

function addUsers(count: number): void {
  const db = new DatabaseSync(join(appData, 'zelk-app-dev', 'zelk-accounting.db'))
  // The recursive query counts from 1 to the given number, which keeps the usernames distinct:
  // user1 to user4000.
  db.exec(`WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count})
    INSERT INTO users (username, real_name, permissions) SELECT 'user' || n, '会计' || n, '{}' FROM numbers`)
  db.close()
}
