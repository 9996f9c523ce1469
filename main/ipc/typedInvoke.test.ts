/*
 * Checks how requests are registered as reads, as writes and as plain handlers. Stub commands are
 * put under real request names and called through a window. The tests then compare what the page
 * gets back for data, for nothing and for a refusal, and read the log file to see which facts of a
 * request were written down.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { withCommandResult } from '../commands/framework/result.ts'
import type { Command } from '../commands/framework/types.ts'
import { CommandError } from '../runtime/commandError.ts'
import { handleInvoke, handleRead, handleWrite } from './typedInvoke.ts'

let db: DatabaseSync
let folder: string
let ipc: TestIpc

beforeEach(() => {
  db = openTestDatabase()
  folder = createTemporaryFolder()
  ipc = createTestIpc(db, createTestRuntime(folder))
})

/**
 * Turns a plain function into a command, with its throws made into results as for a real one. The
 * never type lets the stub stand wherever a command with some particular data is expected.
 */
const answerWith =
  (answer: () => unknown): Command<never> =>
  (context) =>
    withCommandResult(context, answer as () => never)

// Each row sends one answer both ways. A read passes on all the data, even the secret, while a
// write passes on only the id that its reply picks. For null, the read fails with its fallback and
// the write reports an unknown error.
test.each<[what: string, answer: () => unknown, read: unknown, write: unknown]>([
  ['data', () => ({ id: 7, secret: 'x' }), { id: 7, secret: 'x' }, { success: true, id: 7 }],
  [
    'nothing',
    () => null,
    new Error('读取失败'),
    { success: false, error: '未知错误', errorCode: 'INTERNAL_ERROR', errorDetails: null },
  ],
  [
    'a refusal',
    () => {
      // The code and the details survive only in the write's reply. The read keeps just the
      // message.
      throw new CommandError('CONFLICT', '已结账', { period: '2025-01' })
    },
    new Error('已结账'),
    { success: false, error: '已结账', errorCode: 'CONFLICT', errorDetails: { period: '2025-01' } },
  ],
])('a command that answers %s', async (_, answer, read, write) => {
  handleRead(ipc, 'ledger:list', answerWith(answer), { fallback: '读取失败' })
  handleWrite(ipc, 'ledger:create', answerWith(answer) as Command<{ id: number }>, {
    reply: ({ id }) => ({ id }),
  })
  const window = ipc.openWindow()
  // The catch turns a rejection into a value, so rows with data and rows with errors share one
  // comparison.
  const reading = ipc.messages.call(window, 'ledger:list').catch((error) => error)
  expect(await reading).toEqual(read)
  expect(await ipc.messages.call(window, 'ledger:create')).toEqual(write)
})

test('what fails around a command is told in the words of the user, too', async () => {
  handleInvoke(ipc, 'ledger:list', async () => {
    // Has the shape of a node:sqlite error. Its English message must not be what the page sees.
    throw Object.assign(new Error('disk I/O error'), { code: 'ERR_SQLITE_ERROR', errcode: 10 })
  })
  const reply = ipc.messages.call(ipc.openWindow(), 'ledger:list')
  await expect(reply).rejects.toThrow('读写磁盘出错，请检查磁盘后重试')
})

test('the runtime log gets the chosen facts of a request and nothing else', async () => {
  const command = answerWith(() => [])
  handleRead(ipc, 'voucher:list', command, { fallback: '', telemetry: ['ledgerId', 'period'] })
  handleRead(ipc, 'ledger:periods', command, { fallback: '', telemetry: (ledgerId) => ({ ledgerId }) })
  handleRead(ipc, 'ledger:list', command, { fallback: '', telemetry: true })
  handleRead(ipc, 'ledger:standardTemplates', command, { fallback: '' })
  const window = ipc.openWindow(createTestContext({ db }).actor)
  // The keyword is not among the listed fields and so is left out. The period is listed but was
  // not sent, and an undefined field vanishes from JSON, which leaves only the ledger id.
  await ipc.messages.call(window, 'voucher:list', { ledgerId: 3, keyword: '工资' })
  await ipc.messages.call(window, 'ledger:periods', 4)
  await ipc.messages.call(window, 'ledger:list')
  await ipc.messages.call(window, 'ledger:standardTemplates')
  const logs = join(ipc.runtime.userDataPath, 'logs')
  const lines = readFileSync(join(logs, readdirSync(logs)[0]!), 'utf8')
    .trim()
    .split('\n')
  // Three lines for four requests: the one registered without telemetry writes none, and the one
  // with true has a line but no context.
  expect(lines.map((line) => JSON.parse(line)).map(({ channel, context }) => [channel, context])).toEqual([
    ['voucher:list', { ledgerId: 3 }],
    ['ledger:periods', { ledgerId: 4 }],
    ['ledger:list', undefined],
  ])
})
