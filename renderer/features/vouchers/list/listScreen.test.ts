/*
 * Tests the voucher list from its commands down to the database: the screen's requests go through
 * a scripted desktop to the registered IPC handlers, which work on a test database. The setup
 * makes two ledgers, chooses the first and starts followLedger, so that a change of ledger or
 * period resets the screen. The tests fill the list with openList, disturb or delay answers
 * through before, and then read the store, the questions asked or the requests sent. Statuses
 * appear as numbers: 2 is a posted voucher, and 3 is what a delete leaves behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { CommandContext } from '../../../../main/commands/framework/types.ts'
import { registerIpcHandlers } from '../../../../main/ipc/registerIpcHandlers.ts'
import { REQUEST_NAMES } from '../../../../shared/contracts/ipc.ts'
import { createTestLedger, saveTestVoucher } from '../../../../test/support/books.ts'
import { createTestContext } from '../../../../test/support/commandContext.ts'
import { createTestIpc } from '../../../../test/support/ipc.ts'
import { openTestDatabase } from '../../../../test/support/testDatabase.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { type ScriptedDesktop, scriptDesktop } from '../../../state/requests/bridge.fake.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { useUIStore } from '../../../state/workspace/uiStore.ts'
import { submitReverseBookkeep } from './changes.ts'
import { openVoucherForEdit, runCommand } from './commands.ts'
import { createListScreen, followLedger, type ListScreen } from './listScreen.ts'
import { type ListCommand, show, toggleSelectAll, toggleSelection } from './listState.ts'
import { followPeriodStatus, loadRows } from './loading.ts'

let admin: CommandContext
let desktop: ScriptedDesktop
/** Runs before the books answer a request: what it throws or awaits reaches the screen. */
let before: Record<string, (() => unknown) | undefined>
/**
 * What the screen has asked, in order. isConfirmed is the answer that each question gets.
 */
let questions: string[]
let isConfirmed: boolean
let screen: ListScreen

beforeEach(async () => {
  const db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '第一客户' })
  await createTestLedger(admin, { name: '第二客户' })
  const ipc = createTestIpc(db)
  registerIpcHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  before = {}
  const answer = async (request: string, args: unknown[]) => {
    // Looked up at the time of the request, so a test can set a hook long after the desktop has
    // been built.
    await before[request]?.()
    return ipc.messages.call(window, request, ...args)
  }
  desktop = scriptDesktop(
    Object.fromEntries(REQUEST_NAMES.map((name) => [name, (...args: unknown[]) => answer(name, args)])),
  )
  // Needs the scripted desktop above, since the ledgers are read through bridge.
  await chooseLedger('第一客户')
  questions = []
  isConfirmed = true
  screen = createListScreen(async (question) => {
    questions.push(question)
    return isConfirmed
  })
  followLedger(screen)
})

const state = () => screen.store.getState()
const run = (command: ListCommand) => runCommand(screen, command)
const countSent = (name: string) => desktop.sent.filter(([request]) => request === name).length
const listStatuses = () => state().allRows.map(({ status }) => status)
const fail = () => {
  throw new Error('数据库忙')
}

/** Keeps the answers to these requests back until the returned function is called. */
function hold(...requests: string[]): () => void {
  const gate = Promise.withResolvers<void>()
  // The named requests share one promise, so a single call lets them all go on, and later ones
  // then pass without waiting.
  for (const request of requests) before[request] = () => gate.promise
  return gate.resolve
}

async function chooseLedger(name: string) {
  const ledger = (await bridge.api.ledger.list()).find((row) => row.name === name)!
  useLedgerStore.getState().setCurrentLedger(ledger)
}

/** Fills the first ledger, shows it and ticks vouchers by their place, in the given order. */
async function openList(statuses: (0 | 1 | 2)[], ticked: number[]) {
  const ledgerId = useLedgerStore.getState().currentLedger!.id
  // Saved one after another; the tests count on allRows keeping this order.
  for (const status of statuses) await saveTestVoucher(admin, ledgerId, { status })
  await loadRows(screen)
  // Reads the state afresh for each tick, because toggleSelection builds on the selection so far.
  // Places [2, 0, 1] are therefore ticked in just that order.
  for (const place of ticked) screen.store.setState(toggleSelection(state(), state().allRows[place]!.id))
}

// The columns are the command, the statuses saved, the places ticked, the message expected and the
// statuses afterwards. In the first row the two vouchers with 0 become 1, and the posted one is
// skipped.
test.each([
  ['audit', [0, 0, 2], [2, 0, 1], '已审核 2 张凭证，跳过 1 张不符合条件的凭证', [1, 1, 2]],
  ['audit', [2], [0], '没有可审核的凭证，已跳过 1 张', [2]],
  ['audit', [0], [], '请先勾选凭证', [0]],
  ['delete', [0, 1], [1], '已删除 1 张凭证', [0, 3]],
  ['swap', [0, 1], [1, 0], '已交换 2 张凭证的位置', [1, 0]],
  ['renumber', [0, 2], [], '当前期间存在已记账凭证，不允许整理凭证号', [0, 2]],
  ['renumber', [0, 0], [], '当前期间凭证号已连续，无需整理', [0, 0]],
  ['edit', [0, 0], [0, 1], '一次只能修改一张凭证', [0, 0]],
] as const)('%s on %j', async (command, statuses, ticked, text, after) => {
  await openList([...statuses], [...ticked])
  await run(command)
  expect(state().message?.text).toBe(text)
  expect(listStatuses()).toEqual(after)
})

test('what can not be undone is asked first, and a no sends nothing', async () => {
  await openList([0, 0], [0])
  await run('delete')
  isConfirmed = false
  // The tick outlives the reload after the delete, so this is about the same voucher.
  await run('purgeDelete')
  expect(questions).toEqual(['确定彻底删除选中的 1 张凭证吗？该操作不可撤销。'])
  // The message is cleared before the question is asked, so the outcome of the delete is gone
  // although nothing was sent.
  expect(state().message).toBeNull()
  expect(listStatuses()).toEqual([3, 0])
  isConfirmed = true
  await run('purgeDelete')
  expect(listStatuses()).toEqual([0])
  // The purged voucher is missing from the reloaded rows, and show drops its tick with it.
  expect(state().selected).toEqual([])
})

test('a posting is taken back with a reason and a consent, also when the period can not be read then', async () => {
  await openList([2, 1], [0, 1])
  // Only opens the form; nothing is sent yet.
  await run('unbookkeep')
  const fill = (reason: string, approvalTag: string) =>
    screen.store.setState({ reverseBookkeepForm: { open: true, submitting: false, reason, approvalTag } })
  // Spaces alone count as empty, since both fields are trimmed before they are checked.
  for (const [reason, approvalTag, text] of [
    ['  ', '', '反记账必须填写原因'],
    ['金额错误', ' ', '反记账必须填写审批标记'],
  ] as const) {
    fill(reason, approvalTag)
    await submitReverseBookkeep(screen)
    expect(state().message?.text).toBe(text)
  }
  fill('金额错误', '负责人同意')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The read of the period after the reversal fails. That is only logged, to a console silenced
  // above, and the message keeps the outcome.
  before['period:status'] = fail
  // Both calls start before an answer is there; the second finds submitting set and returns.
  await Promise.all([submitReverseBookkeep(screen), submitReverseBookkeep(screen)])
  expect(countSent('voucher:batchAction')).toBe(1)
  expect(state().message?.text).toBe('已反记账 1 张凭证，跳过 1 张不符合条件的凭证')
  expect(state().reverseBookkeepForm).toMatchObject({ open: false, reason: '' })
})

test('a success stays one when the vouchers can not be listed after it', async () => {
  await openList([0], [0])
  // Set after openList, so that the first listing works and the reload after the audit fails.
  before['voucher:list'] = fail
  await run('audit')
  expect(state().message).toEqual({ tone: 'good', text: '已审核 1 张凭证；数据库忙' })
  // reloadRows empties the list when it fails, rather than leaving rows from before the change.
  expect(state().allRows).toEqual([])
})

test('an action that the books refuse is not told as done', async () => {
  await openList([0], [0])
  // Makes SQLite abort an update of vouchers, so the refusal comes from the database itself and
  // its text has to travel all the way to the message.
  admin.db.exec(`CREATE TRIGGER refuse BEFORE UPDATE ON vouchers BEGIN SELECT RAISE(ABORT, '写不进去'); END`)
  await run('audit')
  expect(state().message).toEqual({ tone: 'bad', text: '写不进去' })
})

test('an action that skips every voucher does not show as done', async () => {
  await openList([2], [0])
  await run('audit')
  expect(state().message?.tone).toBe('waiting')
})

test('a swap asked for again while it runs is not undone', async () => {
  await openList([0, 1], [0, 1])
  // A second swap would bring back [0, 1]. runCommand drops it, as the first is still listed in
  // running.
  await Promise.all([run('swap'), run('swap')])
  expect(listStatuses()).toEqual([1, 0])
  expect(state().running).toEqual([])
})

test("another client's vouchers go at once, and their late answers are not taken", async () => {
  await openList([0, 0], [0])
  // Keeps both loads waiting until the ledger has changed.
  const answerLate = hold('voucher:list', 'period:status')
  const late = [loadRows(screen), followPeriodStatus(screen)]
  await chooseLedger('第二客户')
  // Checked while the answers are still held back: followLedger clears the list without waiting
  // for them.
  expect(state()).toMatchObject({ allRows: [], selected: [] })
  answerLate()
  await Promise.all(late)
  // The change of ledger began newer requests, so the late answers are no longer wanted and
  // periodStatus stays null.
  expect(state()).toMatchObject({ allRows: [], selected: [], periodStatus: null })
})

test('nothing is done to the vouchers of a period that the user has left', async () => {
  await openList([0], [0])
  // followLedger takes the ticks away at once, though the old rows are still in the list; the
  // delete finds nothing ticked.
  useLedgerStore.setState({ currentPeriod: '2026-02' })
  await run('delete')
  expect(state().message?.text).toBe('请先勾选凭证')
})

test('an outcome that comes under another client names its own', async () => {
  await openList([0], [0])
  const answerLate = hold('voucher:batchAction')
  const late = run('audit')
  await chooseLedger('第二客户')
  answerLate()
  await late
  expect(state().message?.text).toBe('第一客户：已审核 1 张凭证')
})

test('only vouchers on show are ticked', async () => {
  await openList([0, 1, 0], [2, 1])
  // The voucher with status 1 is not on this tab and loses its tick, which does not come back with
  // the tab that shows all.
  screen.store.setState(show(state(), { activeStatusTab: 'pending' }))
  screen.store.setState(show(state(), { activeStatusTab: 'all' }))
  expect(state().selected).toEqual([state().allRows[2]!.id])
  // With 1 of 3 ticked this ticks all three; with 3 of 3 the next call clears them.
  screen.store.setState(toggleSelectAll(state()))
  expect(state().selected).toEqual(state().allRows.map(({ id }) => id))
  screen.store.setState(toggleSelectAll(state()))
  expect(state().selected).toEqual([])
})

test('a deleted voucher is neither opened nor printed', async () => {
  await openList([0, 0], [0])
  await run('delete')
  // The deleted voucher is still ticked, which is what the print check has to notice.
  await run('print')
  expect(state()).toMatchObject({
    printDialogOpen: false,
    message: { text: '已删除凭证不支持打印，请先取消勾选。' },
  })
  openVoucherForEdit(screen, state().allRows[0]!.id)
  expect(state().message?.text).toBe('已删除凭证仅支持撤回删除或彻底删除。')
  expect(useUIStore.getState().tabs).toEqual([])
  openVoucherForEdit(screen, state().allRows[1]!.id)
  expect(useUIStore.getState().tabs).toMatchObject([
    { id: 'voucher-entry', params: { editVoucherId: state().allRows[1]!.id } },
  ])
})

test('what was said of one month does not stand over another', async () => {
  await openList([0], [0])
  await run('audit')
  // The ledger stays the same; a new period alone is enough to clear the message.
  useLedgerStore.setState({ currentPeriod: '2026-02' })
  expect(state().message).toBeNull()
})

test('刷新 tells of a period whose state cannot be read, and shows the vouchers', async () => {
  await openList([0], [])
  // The rows load without trouble, so message is still null when the read of the period fails, and
  // that failure can be shown.
  before['period:status'] = fail
  await run('refresh')
  expect(state().message).toEqual({ tone: 'bad', text: '读取期间状态失败：数据库忙' })
  expect(listStatuses()).toEqual([0])
})
