/*
 * Runs the sign-in and user commands against a fresh test database and checks both their results
 * and the rows they leave. An administrator context is set up before each test, and users are made
 * through the real create command, so their rows and log entries are those of normal use. Signing
 * in yields a new context with the returned actor, which later calls use to find out whether the
 * session still holds. Direct SQL serves where the commands could not bring about a state, such as
 * a password stored as text, and for reading tables back.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, describe, expect, test } from 'vitest'
import { createTestLedger, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext, insertTestUser } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { LOCKED_PASSWORD_HASH } from '../../security/password.ts'
import { createCommandContext } from '../framework/context.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  createUserCommand,
  deleteUserCommand,
  listUsersCommand,
  loginCommand,
  logoutCommand,
  updateUserCommand,
  whoamiCommand,
} from './authCommands.ts'

/**
 * A failed login and an ended session share this exact text, so the tests can compare whole
 * messages.
 */
const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'

let db: DatabaseSync
let admin: CommandContext

// The ledgers get the fixed ids 1 to 3, so tests can name them, and 7 or 9 is sure to be unknown.
// The refusal table further down addresses the administrator as id 1.
beforeEach(() => {
  db = openTestDatabase()
  db.exec(`INSERT INTO ledgers (id, name, start_period, current_period)
           VALUES (1, '甲', '2025-01', '2025-01'), (2, '乙', '2025-01', '2025-01'), (3, '丙', '2025-01', '2025-01')`)
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
})

/**
 * The default ledger list is out of order and holds 3 twice, so the tests that expect [1, 3] also
 * cover sorting and duplicates. An error result is thrown, which lets a test use rejects.
 */
async function createUser(fields: object = {}): Promise<number> {
  const payload = { username: 'li', realName: '李', password: 'secret', ledgerIds: [3, 1, 3], ...fields }
  const result = await createUserCommand(admin, payload)
  if (result.status === 'error') throw new Error(result.error.message)
  return result.data.userId
}

/**
 * Gives undefined for a refused login, so that a caller can try another password with ??.
 */
async function login(username: string, password: string): Promise<CommandContext | undefined> {
  const { data } = await loginCommand(createCommandContext({ db }), { username, password })
  return data ? createCommandContext({ db, actor: data.actor }) : undefined
}

/**
 * Details are parsed so that comparisons don't hang on the order of JSON keys; the order by id
 * puts the newest row last.
 */
function listLog(): unknown[] {
  return db
    .prepare(
      'SELECT action, username, target_id AS target, details_json AS details FROM operation_logs ORDER BY id',
    )
    .all()
    .map(({ details, ...row }) => ({ ...row, details: JSON.parse(String(details)) }))
}

describe('signing in', () => {
  test('opens a session, remembers the user and leaves a row in the log', async () => {
    const id = await createUser()
    // Blanks around the user name are dropped. Those in a password count, as the case ' secret' in
    // the next test shows.
    const result = await loginCommand(createCommandContext({ db }), { username: ' li ', password: 'secret' })
    expect(result.data).toMatchObject({
      actor: { id, source: 'cli', session: { userId: id } },
      user: {
        id,
        username: 'li',
        realName: '李',
        permissions: {},
        isAdmin: false,
        isEnabled: true,
        ledgerIds: [1, 3],
      },
    })
    expect(
      db.prepare(`SELECT value FROM system_settings WHERE key = 'last_login_user_id'`).get()?.value,
    ).toBe(`${id}`)
    expect(listLog().at(-1)).toEqual({
      action: 'login',
      username: 'li',
      target: null,
      details: { source: 'cli' },
    })
    expect(JSON.stringify(listLog())).not.toContain('secret')
  })

  test('refuses every wrong login alike and writes nothing', async () => {
    // This user's password is right, but the stored permissions hold 1 where a boolean belongs.
    // The login must fail like the others and leave no session row behind.
    const damaged = await createUser({ username: 'damaged' })
    db.prepare(`UPDATE users SET permissions = '{"audit":1}' WHERE id = ?`).run(damaged)
    await updateUserCommand(admin, { id: await createUser({ username: 'away' }), isEnabled: false })
    await createUser()
    // In turn: an unknown name, a name in the wrong case, a password with a leading blank, a
    // disabled user and the damaged one. The identical error keeps the caller from learning which
    // it was.
    for (const [username, password] of [
      ['nobody', 'secret'],
      ['Li', 'secret'],
      ['li', ' secret'],
      ['away', 'secret'],
      ['damaged', 'secret'],
    ]) {
      const result = await loginCommand(createCommandContext({ db }), { username, password })
      expect(result.error).toEqual({ code: 'UNAUTHORIZED', message: SESSION_DENIED, details: null })
    }
    // The administrator's own session is the only one.
    expect(db.prepare('SELECT COUNT(*) AS count FROM auth_sessions').get()?.count).toBe(1)
    expect(listLog()).not.toContainEqual(expect.objectContaining({ action: 'login' }))
  })

  test('replaces a password that an older release stored as text', async () => {
    const id = await createUser({ username: 'old' })
    // Puts readable text where the hash belongs. The first login must replace it with a scrypt
    // hash, and the second proves that the new hash still takes the same password.
    db.prepare(`UPDATE users SET password_hash = 'plain' WHERE id = ?`).run(id)
    expect(await login('old', 'plain')).toBeDefined()
    expect(db.prepare('SELECT password_hash FROM users WHERE id = ?').get(id)?.password_hash).toMatch(
      /^scrypt\$/,
    )
    expect(await login('old', 'plain')).toBeDefined()
  })
})

test('signing out ends this session and no other', async () => {
  await createUser()
  // Two logins of one user make two separate sessions, of which only the first is signed out.
  const [here, elsewhere] = [await login('li', 'secret'), await login('li', 'secret')]
  expect((await logoutCommand(here!)).data).toEqual({ loggedOut: true })
  expect((await whoamiCommand(here!)).error?.message).toBe(SESSION_DENIED)
  expect((await whoamiCommand(elsewhere!)).data?.actor.username).toBe('li')
  // A context without an actor gets a different message from one whose session was revoked: the
  // latter still carries an actor, and it is the session behind it that is denied.
  expect((await logoutCommand(createCommandContext({ db }))).error?.message).toBe('当前没有有效的 CLI 登录态')
})

test('every change of a user but that of the full name ends the sessions', async () => {
  const id = await createUser()
  // The order matters. Permissions and ledgers are changed before the user becomes an
  // administrator, whose rights cannot be edited, and disabling comes last because no login works
  // after it.
  const changes = [
    { realName: '李四' },
    { password: 'other' },
    { password: 'secret' },
    { permissions: { audit: true } },
    { ledgerIds: [2] },
    { isAdmin: true },
    { isAdmin: false },
    { isEnabled: false },
  ]
  const ended = []
  for (const change of changes) {
    // Only before the third change is 'other' the current password; then the first login gives
    // undefined and the second one counts.
    const session = (await login('li', 'secret')) ?? (await login('li', 'other'))
    expect((await updateUserCommand(admin, { id, ...change })).error).toBeNull()
    ended.push((await whoamiCommand(session!)).status === 'error')
  }
  // The first change, of the full name, keeps its session; the seven after it each end theirs.
  expect(ended).toEqual([false, ...Array(changes.length - 1).fill(true)])
})

test('a right given as text is read, not taken for true', async () => {
  // Case and outer blanks are ignored, so 'false' is stored as false and ' TRUE ' as true, while
  // 'no' is refused rather than guessed at.
  const userId = await createUser({ permissions: { audit: 'false', bookkeeping: ' TRUE ' } })
  expect(db.prepare('SELECT permissions FROM users WHERE id = ?').get(userId)).toEqual({
    permissions: '{"audit":false,"bookkeeping":true}',
  })
  await expect(createUser({ username: 'wu', permissions: { audit: 'no' } })).rejects.toThrow('必须为布尔值')
})

test('whoever has made a voucher stays, and the refusal says why', async () => {
  const ledgerId = await createTestLedger(admin)
  // The clerk saves the voucher under their own context, which ties it to them and so blocks the
  // deletion that the administrator tries.
  const clerk = createTestContext({ db, permissions: { voucher_entry: true }, ledgerIds: [ledgerId] })
  await saveTestVoucher(clerk, ledgerId)
  const { error } = await deleteUserCommand(admin, { userId: clerk.actor!.id })
  expect(error).toMatchObject({ code: 'INTERNAL_ERROR', message: expect.stringContaining('经手过凭证') })
})

test('the log keeps who changed what, from what to what', async () => {
  const userId = await createUser({ permissions: { voucher_entry: 1 } })
  await updateUserCommand(admin, {
    userId,
    isEnabled: ' FALSE ',
    permissions: { audit: true },
    ledgerIds: ['2'],
  })
  // An empty password still counts as a change and is logged as passwordUpdated.
  await updateUserCommand(admin, { id: userId, password: '' })
  // A blank full name counts as not given, so this call writes no log row: five commands leave
  // four rows.
  await updateUserCommand(admin, { id: userId, realName: '  ' })
  await deleteUserCommand(admin, { id: userId })
  // The expected snapshots spell out every key, so a password or hash slipping into the log would
  // fail the comparison.
  const stored = { id: userId, username: 'li', real_name: '李', is_admin: 0 }
  const created = { ...stored, permissions: '{"voucher_entry":true}', is_enabled: 1, ledgerIds: [1, 3] }
  const updated = { ...stored, permissions: '{"audit":true}', is_enabled: 0, ledgerIds: [2] }
  const row = { username: 'boss', target: String(userId) }
  expect(listLog()).toEqual([
    {
      ...row,
      action: 'create_user',
      details: { username: 'li', realName: '李', ledgerIds: [1, 3], before: null, after: created },
    },
    {
      ...row,
      action: 'update_permissions',
      details: {
        isEnabled: false,
        passwordUpdated: false,
        permissionKeys: ['audit'],
        ledgerIds: [2],
        before: created,
        after: updated,
      },
    },
    {
      ...row,
      action: 'update_user',
      details: { passwordUpdated: true, permissionKeys: [], before: updated, after: updated },
    },
    { ...row, action: 'delete_user', details: { before: updated, after: null } },
  ])
})

// Errors are matched in part, so a row names only what matters to it. Empty permissions or ledgers
// still count as a change for an administrator, and isEnabled null reads as false, which would
// disable the last one. For deletion userId wins over id. Of the ledgers [9, 1, 7] the message
// lists just the unknown ones, sorted: 7 and 9.
test.each<[what: string, command: Command, payload: unknown, error: object]>([
  ['a list', createUserCommand, [], { code: 'VALIDATION_ERROR', message: '创建用户 payload 格式不正确' }],
  [
    'a blank name',
    createUserCommand,
    { username: ' ' },
    { message: '用户名不能为空', details: { field: 'username' } },
  ],
  ['no id', updateUserCommand, { isAdmin: true }, { message: '缺少用户 id', details: { field: 'id' } }],
  ['a number as flag', updateUserCommand, { id: 1, isAdmin: 1 }, { message: 'isAdmin 必须为布尔值' }],
  ['null as password', updateUserCommand, { id: 1, password: null }, { message: 'password 必须为字符串' }],
  ['an unknown user', updateUserCommand, { id: 99 }, { code: 'NOT_FOUND', details: { id: 99 } }],
  [
    'a deleted user',
    deleteUserCommand,
    { userId: 99, id: 1 },
    { code: 'NOT_FOUND', details: { userId: 99 } },
  ],
  [
    'rights of an administrator, even while demoting',
    updateUserCommand,
    { id: 1, isAdmin: false, permissions: {} },
    { message: '管理员账号权限不可修改' },
  ],
  [
    'ledgers of an administrator',
    updateUserCommand,
    { id: 1, ledgerIds: [] },
    { message: '管理员账号账套权限不可修改' },
  ],
  [
    'the last enabled administrator',
    updateUserCommand,
    { id: 1, isEnabled: null, realName: '新' },
    { message: '必须保留至少一个启用的管理员账号' },
  ],
  ['an administrator', deleteUserCommand, { userId: 1 }, { message: '管理员账号不可删除' }],
  [
    'unknown ledgers',
    createUserCommand,
    { username: 'li', realName: '李', password: '', ledgerIds: [9, 1, 7] },
    { code: 'INTERNAL_ERROR', message: '存在无效账套授权：7、9' },
  ],
])('a command refuses %s and leaves nothing behind', async (_, command, payload, error) => {
  // A disabled administrator is added to show that one who cannot sign in does not count as a
  // remaining one.
  insertTestUser(db, { username: 'disabled', isAdmin: true })
  db.exec(`UPDATE users SET is_enabled = 0 WHERE username = 'disabled'`)
  // Users and log are compared in full, so a write that was not rolled back, such as the new user
  // with unknown ledgers, would show.
  const listAll = () => [db.prepare('SELECT * FROM users').all(), listLog()]
  const before = listAll()
  expect((await command(admin, payload)).error).toMatchObject(error)
  expect(listAll()).toEqual(before)
})

test.each([listUsersCommand, createUserCommand, updateUserCommand, deleteUserCommand] as Command[])(
  'only administrators manage users',
  async (command) => {
    // The empty payload would be invalid for several of these commands; FORBIDDEN shows that
    // rights are checked before the payload is read.
    expect((await command(createTestContext({ db }), {})).error?.code).toBe('FORBIDDEN')
    expect((await command(createCommandContext({ db }), {})).error?.code).toBe('UNAUTHORIZED')
  },
)

test('an administrator whose password nobody knows is nobody to leave the books to', async () => {
  const heir = insertTestUser(db, { username: 'admin', isAdmin: true })
  db.prepare('UPDATE users SET password_hash = ? WHERE id = ?').run(LOCKED_PASSWORD_HASH, heir)
  // Tried twice with the same request: refused while the other administrator is locked, accepted
  // once that one has a password.
  const stepDown = () => updateUserCommand(admin, { id: admin.actor!.id, isAdmin: false })
  expect((await stepDown()).error?.message).toBe(
    '必须保留至少一个启用的管理员账号：admin 还没有密码，无法登录，请先为其设置密码',
  )
  await updateUserCommand(admin, { id: heir, password: 'known' })
  expect((await stepDown()).error).toBeNull()
  expect(await login('admin', 'known')).toBeDefined()
})
