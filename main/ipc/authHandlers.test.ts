/*
 * Tests sign-in, sign-out and user management through windows that share one database but hold
 * separate sessions. Some windows sign in by request, others are opened with a ready-made actor.
 * The expectations separate a reply that reports a failure from a call that rejects, since a page
 * has to handle the two differently.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestContext, insertTestUser } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerAuthHandlers } from './authHandlers.ts'

const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'

let db: DatabaseSync
let ipc: TestIpc

beforeEach(() => {
  db = openTestDatabase()
  ipc = createTestIpc(db)
  registerAuthHandlers(ipc)
  // `boss` is the only user at the start of each test, which the counts and ids below rely on.
  insertTestUser(db, { username: 'boss', isAdmin: true })
})

test('a window works as the user who signed in there until it signs out', async () => {
  const [window, other] = [ipc.openWindow(), ipc.openWindow()]
  const reply = await ipc.messages.call(window, 'auth:login', 'boss', '')
  expect(reply).toEqual({ success: true, user: expect.objectContaining({ username: 'boss', isAdmin: true }) })
  expect(await ipc.messages.call(window, 'auth:listUsers')).toHaveLength(1)
  // Signing in one window gives the other no session.
  await expect(ipc.messages.call(other, 'auth:listUsers')).rejects.toThrow(SESSION_DENIED)

  await ipc.messages.call(other, 'auth:login', 'boss', '')
  expect(await ipc.messages.call(window, 'auth:logout')).toEqual({ success: true })
  // Both windows work as the same user, yet signing out in the first leaves the second signed in.
  expect(await ipc.messages.call(other, 'auth:listUsers')).toHaveLength(1)
  const again = await ipc.messages.call(window, 'auth:logout')
  expect(again).toEqual({ success: false, error: '当前没有有效的 CLI 登录态' })

  // Still two, although one window has signed out: an entry goes with its window, not with its
  // session.
  expect(ipc.windowSessions.size).toBe(2)
  window.destroy()
  other.destroy()
  expect(ipc.windowSessions.size).toBe(0)
})

test('a refused login tells its message alone and keeps who was signed in', async () => {
  const window = ipc.openWindow(createTestContext({ db, isAdmin: true }).actor)
  expect(await ipc.messages.call(window, 'auth:login', 'boss', 'wrong')).toEqual({
    success: false,
    error: SESSION_DENIED,
  })
  // A name of blanks counts as empty.
  expect(await ipc.messages.call(window, 'auth:login', ' ', '')).toEqual({
    success: false,
    error: '账号不能为空',
  })
  // The list still answers after two refused logins, so the administrator's session stands. The
  // two users are `boss` and that administrator.
  expect(await ipc.messages.call(window, 'auth:listUsers')).toHaveLength(2)
})

test('a session that has ended fails one request and is then forgotten', async () => {
  const window = ipc.openWindow(createTestContext({ db, username: 'li' }).actor)
  // Disabling the user ends the session behind the window's back.
  db.exec(`UPDATE users SET is_enabled = 0 WHERE username = 'li'`)
  await expect(ipc.messages.call(window, 'auth:logout')).rejects.toThrow(SESSION_DENIED)
  // The first request rejected and dropped the session, so this one meets a window in which nobody
  // is signed in.
  const next = await ipc.messages.call(window, 'auth:logout')
  expect(next).toEqual({ success: false, error: '当前没有有效的 CLI 登录态' })
})

test('an administrator manages users from a window; nobody else can', async () => {
  const admin = ipc.openWindow(createTestContext({ db, isAdmin: true }).actor)
  const clerk = ipc.openWindow(createTestContext({ db }).actor)
  const user = { username: 'li', realName: '李', password: 'secret' }
  // The order matters, since each step works on what the one before left. The new user gets id 4,
  // after `boss`, the administrator and the clerk.
  for (const [request, argument] of [
    ['auth:createUser', user],
    ['auth:updateUser', { id: 4, realName: '李四' }],
    ['auth:deleteUser', 4],
  ] as const) {
    // The clerk tries first: if the refused call took effect, the administrator's own call would
    // fail afterwards, as when deleting twice.
    await expect(ipc.messages.call(clerk, request, argument)).rejects.toThrow('无权限：仅管理员可执行该操作')
    expect(await ipc.messages.call(admin, request, argument)).toEqual({ success: true })
  }
  // The user is already gone, and this failure comes as a reply with its code and details.
  expect(await ipc.messages.call(admin, 'auth:deleteUser', 4)).toEqual({
    success: false,
    error: '用户不存在',
    errorCode: 'NOT_FOUND',
    errorDetails: { userId: 4 },
  })
})
