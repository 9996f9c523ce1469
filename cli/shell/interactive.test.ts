/*
 * Plays whole sessions of the interactive shell over in-memory streams that pose as a terminal.
 * `paste` writes all keys at once, records each command that would have run and collects
 * everything shown. The commands are replaced by a stub, so the tests cover line editing,
 * questions, history and context, not the commands themselves.
 */
import { PassThrough } from 'node:stream'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { createSuccessResult } from '../../main/commands/framework/result.ts'
import { createTestRuntime } from '../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { runInteractiveCli } from './interactive.ts'

const UP = '\u001b[A'
const CTRL_C = '\u0003'
const CTRL_D = '\u0004'
const LEDGERS = [{ id: 3, name: '甲公司', standard_type: 'enterprise', current_period: '2024-05' }]

/** Hands a terminal all these keys in one block, as a paste does. */
async function paste(keys: string) {
  const rawModes: boolean[] = []
  const input = Object.assign(new PassThrough(), {
    isTTY: true,
    setRawMode: (is: boolean) => rawModes.push(is),
  })
  const output = Object.assign(new PassThrough(), { isTTY: true })
  // Starts collecting before the shell writes anything, and settles once the output is ended
  // below.
  const shown = text(output)
  const commands: unknown[] = []
  const ended = runInteractiveCli(createTestRuntime(createTemporaryFolder()), {
    input,
    output,
    async executeCommand(_, { domain, action, payload }) {
      commands.push([`${domain} ${action}`, payload])
      // `list` yields the one ledger and everything else an empty list, which also leaves that
      // ledger without periods to choose from.
      return createSuccessResult(action === 'list' ? LEDGERS : [])
    },
  })
  // Gives the shell a turn to start reading before the keys arrive.
  await new Promise(setImmediate)
  input.write(keys)
  expect(await ended).toBe(0)
  // Raw mode goes on once and must be off again at the end, or the user's terminal would stay
  // unusable.
  expect(rawModes).toEqual([true, false])
  output.end()
  return { commands, shown: await shown }
}

test('a password keeps its blanks and quotes, is never shown, and no arrow key brings it back', async () => {
  const password = ' ge"heim\\ '
  // The two arrow presses step over 登录 to `a b`. The answers and the line with `--password` are
  // not in the history; otherwise they would come up first.
  const { commands, shown } = await paste(
    `a b\r\n登录\r\nli\r\n${password}\r\nauth login --username wu --password 123\r${UP}${UP}\r${CTRL_D}`,
  )
  expect(commands).toEqual([
    ['a b', {}],
    ['auth login', { username: 'li', password }],
    ['auth login', { username: 'wu', password: '123' }],
    ['a b', {}],
  ])
  expect(shown).not.toContain('heim')
})

test.each([
  [
    'Ctrl+C drops a half-typed line, and ends the shell at an empty prompt',
    `x y${CTRL_C}a b\r${CTRL_C}`,
    ['a b'],
  ],
  ['Ctrl+C at a question drops its command', `登录\rli\rsec${CTRL_C}a b\r退出\r`, ['a b']],
  ['the end of the input at a question runs nothing', `登录\rli\r${CTRL_D}`, []],
])('%s', async (_, keys, ran) => {
  expect((await paste(keys)).commands).toEqual(ran.map((command) => [command, {}]))
})

test('a ledger chosen on the way to a period stays when there is no period to choose', async () => {
  // Answering 3 picks the ledger before the periods turn out to be empty. Ledger 4 is not in the
  // list, so refusing it leaves 甲公司 in the context.
  const { shown } = await paste('选择期间\r3\r选择账套 4\r上下文\rexit\r')
  expect(shown).toContain('  [3] 甲公司 (enterprise, 当前期间 2024-05)')
  expect(shown).toContain('当前账套还没有可选期间')
  expect(shown).toContain('账套不存在或无权访问')
  expect(shown).toContain('当前上下文：outputMode=pretty, account=未登录, ledger=甲公司, period=未选择')
})
