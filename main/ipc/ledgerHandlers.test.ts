/*
 * Exercises the ledger channels through windows of different users, against a fresh database and
 * folder for each test. The first test follows a ledger from creation to deletion and checks the
 * runtime log. The others look at sessions: no access without one, what becomes of them when a
 * ledger is made or deleted, and that a failed creation changes nothing.
 */
import { readFileSync } from 'node:fs'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { issueSession, resolveSessionActor } from '../security/sessionAuthority.ts'
import { getRuntimeLogFilePath } from '../services/logs/runtimeLogger.ts'
import { registerLedgerHandlers } from './ledgerHandlers.ts'

const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'
const draft = { name: '甲公司', standardType: 'enterprise', startPeriod: '2026-01' }

let folder: string
let db: DatabaseSync
let ipc: TestIpc
let admin: FakeWindow

// A fresh database makes the first ledger id 1, which the tests rely on. The administrator's
// window is opened here for those that need a user with full access.
beforeEach(() => {
  folder = createTemporaryFolder()
  db = openTestDatabase()
  ipc = createTestIpc(db, createTestRuntime(folder))
  registerLedgerHandlers(ipc)
  admin = ipc.openWindow(createTestContext({ db, isAdmin: true }).actor)
})

test('a window keeps ledgers from creation to deletion, and the log tells no names', async () => {
  const call = (operation: string, argument?: unknown) =>
    ipc.messages.call(admin, `ledger:${operation}`, argument)
  expect(await call('create', draft)).toEqual({ success: true, id: 1 })
  expect(await call('update', { id: 1, currentPeriod: '2026-02' })).toEqual({ success: true })
  expect(await call('list')).toEqual([expect.objectContaining({ name: '甲公司', current_period: '2026-02' })])
  // The ledger starts in 2026-01 and was just moved to 2026-02, hence two periods.
  expect(await call('periods', 1)).toHaveLength(2)
  expect(await call('yearOverview', { ledgerId: 1, year: 2026 })).toMatchObject({ year: 2026 })
  expect(await call('standardTemplates')).toHaveLength(2)
  expect(await call('applyStandardTemplate', { ledgerId: 1, standardType: 'npo' })).toEqual({
    success: true,
    ledger: expect.objectContaining({ standard_type: 'npo' }),
    subjectCount: 74,
  })
  expect(await call('deletionRisk', 1)).toMatchObject({ success: true, missingValidatedBackup: true })
  // An unusable id comes back as a failure reply here, although the channel only asks for
  // information.
  expect(await call('deletionRisk', 'x')).toEqual({ success: false, error: '缺少账套 ledgerId' })
  // Without the acknowledgement the ledger stays, which is why the same request can succeed below
  // once the flag is added.
  expect(await call('delete', { ledgerId: 1 })).toMatchObject({
    success: false,
    errorCode: 'RISK_CONFIRMATION_REQUIRED',
    errorDetails: { riskConfirmed: false },
  })
  expect(await call('delete', { ledgerId: 1, riskAcknowledged: true })).toEqual({ success: true })

  const log = readFileSync(getRuntimeLogFilePath(ipc.runtime.userDataPath), 'utf8')
  const records = log
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
  // Ten records for eleven calls: the standard templates leave none. The update is logged as flags
  // and the creation without its name, so '甲公司' does not appear in these contexts. The refused
  // deletion notes riskAcknowledged as false although the page had not sent the field.
  expect(records.map(({ channel, status, context }) => [channel, status, context])).toEqual([
    ['ledger:create', 'success', { standardType: 'enterprise', startPeriod: '2026-01' }],
    [
      'ledger:update',
      'success',
      { ledgerId: 1, hasName: false, hasCurrentPeriod: true, hasTaxpayerIdentificationNumber: false },
    ],
    ['ledger:list', 'success', undefined],
    ['ledger:periods', 'success', { ledgerId: 1 }],
    ['ledger:yearOverview', 'success', { ledgerId: 1, year: 2026 }],
    ['ledger:applyStandardTemplate', 'success', { ledgerId: 1, standardType: 'npo' }],
    ['ledger:deletionRisk', 'success', { ledgerId: 1 }],
    ['ledger:deletionRisk', 'failed', { ledgerId: 'x' }],
    ['ledger:delete', 'failed', { ledgerId: 1, riskAcknowledged: false }],
    ['ledger:delete', 'success', { ledgerId: 1, riskAcknowledged: true }],
  ])
})

test('a window in which nobody has signed in reads nothing and writes nothing', async () => {
  // Opened without an actor, so the window has no session. The read rejects, while the write
  // answers with a failure reply.
  const window = ipc.openWindow()
  await expect(ipc.messages.call(window, 'ledger:list')).rejects.toThrow(SESSION_DENIED)
  expect(await ipc.messages.call(window, 'ledger:create', draft)).toMatchObject({
    success: false,
    error: SESSION_DENIED,
    errorCode: 'UNAUTHORIZED',
  })
})

test('whoever makes or deletes a ledger goes on in that window, and signs in again everywhere else', async () => {
  const { id } = createTestContext({ db, permissions: { ledger_settings: true } }).actor!
  // Issues a new session for the same user at each call, which gives the test several independent
  // sign-ins.
  const signIn = () => resolveSessionActor(db, issueSession(db, id), 'ipc')
  const window = ipc.openWindow(signIn())
  // The order matters: the first round creates ledger 1 and leaves one in the list, the second
  // deletes it and leaves none. The acting window is the same in both, so it must have survived
  // the first round.
  for (const [request, argument, left] of [
    ['ledger:create', draft, 1],
    ['ledger:delete', { ledgerId: 1, riskAcknowledged: true }, 0],
  ] as const) {
    // Signed in anew in each round, because the round before has ended the earlier sessions of the
    // other window and the command line.
    const otherWindow = ipc.openWindow(signIn())
    const commandLine = signIn().session
    // What the page asks next may already be there when the first answer is given.
    const [reply, ledgers] = await Promise.all([
      ipc.messages.call(window, request, argument),
      ipc.messages.call(window, 'ledger:list'),
    ])
    expect(reply).toMatchObject({ success: true })
    expect(ledgers).toHaveLength(left)
    // Both refusals matter: one session is bound to a window, the other is resolved from its token
    // as the command line would do it.
    await expect(ipc.messages.call(otherWindow, 'ledger:list')).rejects.toThrow(SESSION_DENIED)
    expect(() => resolveSessionActor(db, commandLine, 'cli')).toThrow(SESSION_DENIED)
  }
  // The acting window is not exempt for good: once the password hash changes, its session ends as
  // well.
  db.exec(`UPDATE users SET password_hash = 'changed' WHERE id = ${id}`)
  await expect(ipc.messages.call(window, 'ledger:list')).rejects.toThrow(SESSION_DENIED)
})

test('a creation that fails at its end leaves the user signed in as before, and nothing behind', async () => {
  // The user is signed in before the trigger exists, since the trigger blocks new rows in
  // auth_sessions from then on.
  const window = ipc.openWindow(createTestContext({ db, permissions: { ledger_settings: true } }).actor)
  // Makes the creation fail when it stores the renewed session. RAISE(ROLLBACK) ends the whole
  // transaction, so the ledger row written earlier must disappear with it.
  db.exec(`CREATE TEMP TRIGGER full_disk BEFORE INSERT ON main.auth_sessions
    BEGIN SELECT RAISE(ROLLBACK, 'disk full'); END`)
  expect(await ipc.messages.call(window, 'ledger:create', draft)).toMatchObject({ success: false })
  // An empty list, and not a rejection, shows that the user's old session still holds.
  expect(await ipc.messages.call(window, 'ledger:list')).toEqual([])
  // The administrator's view rules out that a ledger was left behind and is merely hidden from the
  // other user.
  expect(await ipc.messages.call(admin, 'ledger:list')).toEqual([])
})
