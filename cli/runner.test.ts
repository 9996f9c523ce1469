/*
 * Drives whole commands through runCliBatch and checks what a caller gets: the exit code, standard
 * output and standard error. The helper `type` captures both streams and parses them as JSON, and
 * `login` is built on it. One runtime, with its database and its saved session, serves the whole
 * suite, so a login lasts from one command to the next and the steps of the first test depend on
 * their order. Environment variables stubbed by a test are undone after it.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { closeDatabase } from '../main/database/connection.ts'
import { clearRuntimeContext, setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../main/services/databaseStart/init.ts'
import { createTestRuntime } from '../test/support/commandContext.ts'
import { capturePrinted } from '../test/support/printedOutput.ts'
import { createSuiteFolder } from '../test/support/temporaryFolder.ts'
import { listCommands } from './executor.ts'
import { runCliBatch } from './runner.ts'

const folder = createSuiteFolder()
const runtime = createTestRuntime(folder)
const PASSWORD = '账簿-geheim'

beforeAll(() => {
  // initializeDatabase is handed no runtime, so the context is set before it is called; the
  // teardown goes the other way round.
  setRuntimeContext(runtime)
  initializeDatabase({ initialAdminPassword: PASSWORD })
})
afterEach(() => vi.unstubAllEnvs())
afterAll(() => {
  closeDatabase()
  clearRuntimeContext()
})

/** Types a command; answers its exit code and what stood on each stream, read as JSON. */
async function type(...argv: string[]) {
  const { value: exitCode, stdout, stderr } = await capturePrinted(() => runCliBatch(runtime, argv))
  // An empty stream stays an empty string, since JSON.parse would throw on it. That is why the
  // refusals below can expect `output: ''`.
  return { exitCode, output: stdout && JSON.parse(stdout), refusal: stderr && JSON.parse(stderr), stderr }
}

const login = (username = 'admin', password = PASSWORD) =>
  type('auth', 'login', '--username', username, '--password', password)

test('a day at the command line', async () => {
  const { output: signedIn } = await login()
  const { token } = signedIn.data
  expect(signedIn.data).toEqual({
    token: expect.stringMatching(/^\w{64}$/),
    user: expect.objectContaining({ id: 1 }),
  })

  expect((await type('我是谁', '--token', token)).output.data).toMatchObject({
    token,
    actor: { username: 'admin', source: 'cli' },
  })
  const created = await type(
    'auth',
    'create-user',
    '--username',
    'li',
    '--realName',
    '李',
    '--password',
    'abc',
  )
  expect(created).toMatchObject({ exitCode: 0, output: { data: { userId: 2 } } })
  // With --pretty the data is printed by itself, without the envelope that holds `data`, so the
  // list is the parsed output itself.
  expect((await type('auth', 'list-users', '--pretty')).output).toHaveLength(2)

  const filePath = join(folder, 'log.csv')
  const exported = await type('audit-log', 'export', '--filePath', filePath)
  expect(exported.output.data).toMatchObject({ rowCount: 2, filePath })

  expect(await login('li', 'abc')).toMatchObject({ exitCode: 0 })
  // The login of li has replaced the admin's session, so a command without a token now runs as li:
  // the user is known but not permitted, hence 4 and not 3.
  expect(await type('auth', 'list-users')).toMatchObject({
    exitCode: 4,
    refusal: { error: { code: 'FORBIDDEN' } },
  })
  // The admin's token differs from that of the saved session, which is now li's. It is refused
  // with 3 instead of switching the command back to the admin.
  expect(await type('auth', 'list-users', '--token', token)).toMatchObject({ exitCode: 3 })
  expect((await type('退出登录')).output.data).toEqual({ loggedOut: true })
  expect(await type('auth', 'whoami')).toMatchObject({
    exitCode: 3,
    refusal: { error: { code: 'UNAUTHORIZED', message: '登录态已失效或无权访问，请重新登录' } },
  })

  // The names are paths relative to the data folder, so a file inside a folder called `logs`
  // matches too. Asking for an extension keeps out plain folders, on which readFileSync would
  // fail.
  const logs = readdirSync(runtime.userDataPath, { recursive: true, encoding: 'utf8' })
    .filter((name) => /log/.test(name) && /\.\w+$/.test(name))
    .map((name) => readFileSync(join(runtime.userDataPath, name), 'utf8'))
  for (const secret of [PASSWORD, token]) {
    expect([readFileSync(filePath, 'utf8'), ...logs].join()).not.toContain(secret)
  }
})

// A line without an action exits with 10, an unknown command or unusable input with 2. In the
// fifth row `--pretty` follows `--output` directly and is not taken for its path; in the last one
// the path is a folder that exists.
test.each([
  [['voucher'], 10, 'INTERNAL_ERROR', '命令格式错误，至少需要 <domain> <action>'],
  [['voucher', 'copy'], 2, 'VALIDATION_ERROR', '未知命令：voucher copy'],
  [
    ['auth', 'login', '--payload-json', '{'],
    2,
    'VALIDATION_ERROR',
    expect.stringMatching(/^解析 payload JSON 失败：/),
  ],
  [['auth', 'login', '--payload-stdin'], 2, 'VALIDATION_ERROR', '--payload-stdin 未读取到 JSON 输入'],
  [['--help', '--output', '--pretty'], 2, 'VALIDATION_ERROR', '--output 需要指定文件路径'],
  [['--help', '--output', folder], 10, 'INTERNAL_ERROR', expect.stringContaining('同名的文件夹')],
])('%j exits with %i', async (argv, exitCode, code, message) => {
  // A blank payload in the variable stands in for empty standard input, so the `--payload-stdin`
  // row does not wait for a real stream.
  vi.stubEnv('ZELKACC_PAYLOAD_STDIN_JSON', ' ')
  expect(await type(...argv)).toMatchObject({ exitCode, output: '', refusal: { error: { code, message } } })
})

test('a payload from the environment replaces standard input, and warnings come before the result', async () => {
  vi.stubEnv('ZELKACC_PAYLOAD_STDIN_JSON', '{"username":"鍗曟嵁"}')
  // `type` is of no use here: with a warning ahead of the result, standard error as a whole is not
  // JSON.
  const { value: exitCode, stderr } = await capturePrinted(() =>
    runCliBatch(runtime, ['auth', 'login', '--payload-stdin', '--pretty']),
  )
  // The warning takes the first line. The pretty result may span several, so the rest is joined
  // again before it is parsed.
  const [warning, ...result] = stderr.split('\n')
  expect(exitCode).toBe(2)
  expect(warning).toBe(
    'stdin payload JSON may contain mojibake (corrupted Chinese). Please save the JSON with UTF-8 encoding. We attempted automatic recovery.',
  )
  expect(JSON.parse(result.join('\n'))).toMatchObject({ message: 'password 必须为字符串' })
})

test('a session handed over in the environment is used once and inherited by nobody', async () => {
  const { token } = (await login()).output.data
  vi.stubEnv('ZELKACC_SESSION_TOKEN', token)
  expect(await type('auth', 'whoami')).toMatchObject({ exitCode: 0 })
  // The variable is gone after a single command, because takeHandedToken deletes it as it reads
  // it.
  expect(process.env.ZELKACC_SESSION_TOKEN).toBeUndefined()
  // Well formed at 64 characters, but not the token of the saved session.
  vi.stubEnv('ZELKACC_SESSION_TOKEN', 'f'.repeat(64))
  expect(await type('auth', 'whoami')).toMatchObject({ exitCode: 3 })
})

test('help is printed or written to a file, in short or whole', async () => {
  // `--help` wins over the command named before it, so no voucher is listed.
  const { output: short } = await type('voucher', 'list', '--help')
  expect(Object.keys(short.data)).toEqual(['product', 'aliases', 'usage', 'interactiveEntry', 'commands'])
  expect(short.data.commands).toHaveLength(listCommands().length)

  // The folder `new` does not exist yet; writing the help has to create it.
  const filePath = join(folder, 'new', 'help.json')
  const { output } = await type('--help', '--all', '--pretty', '--output', filePath)
  const text = readFileSync(filePath, 'utf8')
  // Bytes are not characters here: each Chinese character in the text takes three bytes in UTF-8,
  // so `text.length` would be too small.
  expect(output).toEqual({ filePath, bytes: Buffer.byteLength(text) })
  expect(text.endsWith('}\n')).toBe(true)
  expect(JSON.parse(text)).toMatchObject({
    commands: short.data.commands,
    builtinCommands: expect.arrayContaining([
      { name: 'exit', aliases: ['quit', '退出'], description: '退出交互式 CLI' },
    ]),
    domains: expect.arrayContaining(['auth', 'print']),
  })
})
