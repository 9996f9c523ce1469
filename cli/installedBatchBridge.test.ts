/*
 * Runs the bridge against small scripts that stand in for the desktop, then tests the search for a
 * result on plain texts. The scripts run in real child processes, so arguments, input and
 * environment are seen as a command would see them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createSuiteFolder } from '../test/support/temporaryFolder.ts'
import { executeInstalledBatchCommand, extractInstalledCommandResult } from './installedBatchBridge.ts'

const folder = createSuiteFolder()
afterEach(() => vi.unstubAllEnvs())

/** Installs a desktop that runs this script instead of a command. */
function installDesktop(script: string): { executablePath: string } {
  // The script lies beside `bin`, under `build/main`, where the entry is looked up from the
  // executable's path. Each call overwrites the script before it.
  mkdirSync(join(folder, 'build', 'main'), { recursive: true })
  writeFileSync(join(folder, 'build', 'main', 'start.js'), script)
  return { executablePath: join(folder, 'bin', 'zelk-accounting') }
}

/**
 * Echoes its words, input and two variables. The warning comes first, so the result must be found
 * behind other output. `JSON.stringify` drops undefined members: a variable that is not set leaves
 * no key.
 */
const TELL_WHAT_ARRIVED = `
let input = ''
for await (const chunk of process.stdin) input += chunk
const { ZELKACC_SESSION_TOKEN: token, ZELKACC_PAYLOAD_STDIN_JSON: replaced } = process.env
console.log('a warning')
console.log(JSON.stringify({ status: 'success', data: { words: process.argv.slice(2), input, token, replaced }, error: null }))`

test('secrets reach the command only by its input and environment', async () => {
  // Both variables are set in the parent, yet the login must see neither: it has a payload and no
  // token of its own.
  vi.stubEnv('ZELKACC_PAYLOAD_STDIN_JSON', '{"username":"other"}')
  vi.stubEnv('ZELKACC_SESSION_TOKEN', 'other')
  const runtime = installDesktop(TELL_WHAT_ARRIVED)
  const payload = { username: '李', password: 'geheim' }
  const login = await executeInstalledBatchCommand(runtime, { domain: 'auth', action: 'login', payload })
  expect(login.data).toEqual({
    words: ['--cli', 'auth', 'login', '--payload-stdin'],
    input: JSON.stringify(payload),
  })
  // An empty payload sends no `--payload-stdin` and no input; the call's token replaces the
  // inherited 'other'.
  const call = { domain: 'auth', action: 'whoami', payload: {}, token: 'ab' }
  expect((await executeInstalledBatchCommand(runtime, call)).data).toEqual({
    words: ['--cli', 'auth', 'whoami'],
    input: '',
    token: 'ab',
  })
})

test('a command that says nothing has failed', async () => {
  // The child quits without reading a payload of a million characters. The broken pipe must not
  // hide the exit code.
  const call = { domain: 'a', action: 'b', payload: { large: 'x'.repeat(1e6) } }
  await expect(executeInstalledBatchCommand(installDesktop('process.exit(3)'), call)).rejects.toThrow(
    'CLI 子命令执行失败，退出码 3',
  )
})

const success = { status: 'success', data: [{ name: 'A}公司 "{' }], error: null }
const failure = { status: 'error', data: null, error: { code: 'NOT_FOUND', message: '', details: {} } }

// The second text has an object that is no JSON and a brace that never closes; the search must go
// on behind both. In the last, the inner failure is only data.
test.each([
  ['with braces in its data', JSON.stringify(success), success],
  ['after diagnostics', `Error { code: "E" }\n{ open\n${JSON.stringify(success, null, 2)}`, success],
  [
    'on standard error after one on standard output',
    `${JSON.stringify(success)}\n${JSON.stringify(failure)}`,
    failure,
  ],
  ['that holds another one', JSON.stringify({ ...success, data: failure }), { ...success, data: failure }],
])('finds the result %s', (_, output, result) => {
  expect(extractInstalledCommandResult(output)).toEqual(result)
})

// The third text is valid JSON, but lacks `data` and `error`.
test.each(['', 'CLI 执行异常', '{"status":"success"}'])('finds no result in "%s"', (output) => {
  expect(() => extractInstalledCommandResult(output)).toThrow(`未找到 CLI JSON 输出：\n${output}`)
})
