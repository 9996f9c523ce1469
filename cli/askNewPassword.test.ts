/*
 * Plays a user at a fake terminal, to pin which password comes back, which complaints appear and
 * what input stays unread.
 */
import { PassThrough } from 'node:stream'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { askNewPassword } from './askNewPassword.ts'

const CTRL_C = '\u0003'

function openTerminal() {
  const open = () => Object.assign(new PassThrough(), { isTTY: true })
  return { input: open(), output: open() }
}

// In the second row the empty entry is refused without a second question, then abc and abd differ,
// then abc twice is accepted.
test.each([
  ['账簿 1\r账簿 1\r', '账簿 1', []],
  ['\rabc\rabd\rabc\rabc\r', 'abc', ['密码不能为空，请重新输入。', '两次输入的密码不一致，请重新输入。']],
  [`abc\r${CTRL_C}`, null, []],
])('%j gives %j', async (typed, password, complaints) => {
  const { input, output } = openTerminal()
  input.write(typed)
  expect(await askNewPassword('首次使用', { input, output })).toBe(password)
  // `text` resolves only once the stream has ended.
  output.end()
  const shown = await text(output)
  expect(shown.match(/.*请重新输入。/g) ?? []).toEqual(complaints)
  expect(shown).not.toMatch(/abc|账簿/)
})

test('what is pasted behind the password is left for the shell', async () => {
  const terminal = openTerminal()
  terminal.input.write('abc\rabc\r登录\r')
  await askNewPassword('首次使用', terminal)
  expect(String(terminal.input.read())).toBe('登录\r')
})
