/*
 * Holds the command catalog, the registry behind listCommands and the shell's words against each
 * other, so that a command added in one place and forgotten in another fails here. The later tests
 * pin down how aliases are checked and replaced, and how an unknown command is answered. Nothing
 * here opens a database.
 */
import { expect, test } from 'vitest'
import {
  findCommandMetadata,
  getCommandMetadata,
  getNormalizedCommandMetadata,
  listCommandHelpEntries,
} from '../main/commands/catalog/catalog.ts'
import { createNodeRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { REQUEST_NAMES } from '../shared/contracts/ipc.ts'
import { normalizeCliCommandTokens } from './commandAliases.ts'
import { executeCliCommand, listCommands } from './executor.ts'
import { listShellBuiltInCommands } from './shell/shellBuiltins.ts'

test('every command has its help, and every help its command', () => {
  const help = listCommandHelpEntries()
  // Both sides are sorted, so order is free, but a command listed twice on one side still fails.
  expect(help.map(({ command }) => command).sort()).toEqual(listCommands().sort())
  expect(help[0]).toEqual({
    domain: 'auth',
    action: 'login',
    command: 'auth login',
    aliasZh: '登录',
    description: '登录当前 CLI 会话',
    requiresSession: false,
    desktopAssisted: false,
    headlessAlternatives: [],
  })
})

test('every request of the screens can be made by a command', () => {
  // Requests made directly and those made with the desktop's help count alike. The lists keep
  // duplicates, so a request claimed by two commands fails too.
  const methods = getCommandMetadata().flatMap((entry) => [...entry.uiMethods, ...entry.uiAssistedMethods])
  expect(methods.sort()).toEqual([...REQUEST_NAMES].sort())
})

test('a command that needs the desktop names one that does not', () => {
  const assisted = listCommandHelpEntries().filter(({ desktopAssisted }) => desktopAssisted)
  expect(assisted.map(({ command }) => command)).toEqual([
    'settings diagnostics-open-dir',
    'print open-preview',
    'print print',
  ])
  // The pattern takes only the first alternative of each command; further ones are not looked up.
  for (const [alternative] of assisted.map(({ headlessAlternatives }) => headlessAlternatives)) {
    const [domain, action] = alternative!.split(' ')
    expect(findCommandMetadata(domain!, action!)).toMatchObject({ desktopAssisted: false })
  }
})

test('no alias hides a word of the command line or of the shell', () => {
  // Only the first word of a command or built-in matters, since an alias is typed in that place:
  // 'auth login' adds 'auth'.
  const words = [
    ...listCommands().map((key) => key.split(' ')[0]),
    ...listShellBuiltInCommands().flatMap(({ name, aliases }) => [name.split(' ')[0], ...aliases]),
  ]
  expect(listCommandHelpEntries().filter(({ aliasZh }) => words.includes(aliasZh))).toEqual([])
})

test('an alias must name one command', () => {
  const login = findCommandMetadata('auth', 'login')!
  // The second alias ends in a blank and must still collide with 登录, so aliases are trimmed before
  // they are compared.
  expect(() =>
    getNormalizedCommandMetadata([login, { ...login, action: 'copy', aliases: ['登录 '] }]),
  ).toThrow('检测到重复中文命令别名：登录（auth login / auth copy）')
  expect(() => getNormalizedCommandMetadata([{ ...login, aliases: [' '], description: ' ' }])).toThrow(
    '命令缺少中文别名：auth login',
  )
})

test.each([
  [
    ['账套年度概览', '--ledgerId', '1'],
    ['ledger', 'overview', '--ledgerId', '1'],
  ],
  [['删除用户'], ['auth', 'delete-user']],
  [['导出打印版 PDF'], ['print', 'export-pdf']],
  [
    ['导出打印版', 'PDF'],
    ['导出打印版', 'PDF'],
  ],
  [
    ['--pretty', '登录'],
    ['--pretty', '登录'],
  ],
  [['登录 '], ['登录 ']],
  [[], []],
])('%j stands for %j', (typed, tokens) => {
  // Only a first token that equals an alias exactly is replaced, and the rest follows unchanged.
  // An alias after a flag, split over two tokens or with a trailing blank stays as typed.
  expect(normalizeCliCommandTokens(typed)).toEqual(tokens)
})

// Words such as constructor and toString exist on every plain object through its prototype, so a
// bare lookup in the registry would find something. They must end in the same answer as 'voucher
// copy', which is simply absent.
test.each(['voucher copy', 'constructor name', '__proto__ toString', 'auth constructor'])(
  '%s is no command',
  async (key) => {
    const [domain, action] = key.split(' ') as [string, string]
    const call = executeCliCommand(createNodeRuntimeContext(), {
      domain,
      action,
      payload: {},
      outputMode: 'json',
    })
    await expect(call).rejects.toMatchObject({
      code: 'VALIDATION_ERROR',
      message: `未知命令：${key}`,
      details: { availableCommands: listCommands() },
    })
  },
)
