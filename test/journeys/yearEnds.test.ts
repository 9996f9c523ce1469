/*
 * Plays the end of a year through the command line on new books for each test: vouchers are booked
 * and posted, the result is carried forward, the period is closed, and the opening balances of the
 * next year are compared in cents. The first test then reopens both years and corrects the earlier
 * one. The second runs the same command in three processes at once, on the same folder and
 * database.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { runCliBatch } from '../../cli/runner.ts'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import {
  clearRuntimeContext,
  type RuntimeContext,
  setRuntimeContext,
} from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import type { InitialBalanceRow } from '../../shared/contracts/requests/initialBalance.ts'
import { createTestRuntime } from '../support/commandContext.ts'
import { capturePrinted } from '../support/printedOutput.ts'
import { startSecondProcess } from '../support/secondProcess.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

/**
 * `typeAtOnce` passes this folder on, so that its processes work on the same books.
 */
let runtime: RuntimeContext

beforeEach(async () => {
  const folder = createTemporaryFolder()
  onTestFinished(() => {
    closeDatabase()
    clearRuntimeContext()
  })
  runtime = createTestRuntime(folder)
  setRuntimeContext(runtime)
  initializeDatabase({ initialAdminPassword: 'geheim' })
  await type('auth login --username admin --password geheim')
  await type('ledger create --name 甲公司 --standardType enterprise --startPeriod 2025-12')
})

/** The data of a command; fails with its message. */
async function type(line: string, payload?: object) {
  // The line is split at every space, so a value that contains one has to go into the payload.
  const argv = [...line.split(' '), ...(payload ? ['--payload-json', JSON.stringify(payload)] : [])]
  const { value: exitCode, stdout, stderr } = await capturePrinted(() => runCliBatch(runtime, argv))
  if (exitCode !== 0) throw new Error(JSON.parse(stderr).error.message)
  return JSON.parse(stdout).data
}

const inPeriod = (command: string, period: string) => type(`${command} --ledgerId 1 --period ${period}`)

async function post(voucherId: number): Promise<void> {
  // The order matters: a voucher is audited before it is posted.
  for (const action of ['audit', 'bookkeep']) await type('voucher batch', { action, voucherIds: [voucherId] })
}

async function book(period: string, debited: string, credited: string, yuan: string): Promise<void> {
  const entries = [
    { summary: '业务', subjectCode: debited, debitAmount: yuan },
    { summary: '业务', subjectCode: credited, creditAmount: yuan },
  ]
  await post((await type('voucher save', { ledgerId: 1, voucherDate: `${period}-15`, entries })).voucherId)
}

/** In cents, credits negative. */
async function readOpening(period: string) {
  const rows: InitialBalanceRow[] = await inPeriod('initial-balance list', period)
  const balances = rows.map((row) => [row.subject_code, row.debit_amount - row.credit_amount])
  return Object.fromEntries(balances.filter(([, cents]) => cents !== 0))
}

test('two years are ended, and the first is corrected afterwards', async () => {
  await book('2025-12', '1122', '6001', '500')
  await expect(inPeriod('period close', '2025-12')).rejects.toThrow('当前期间尚未执行损益结转，不能结账')
  // This voucher stays a draft, so the next run may replace it once the expense below has changed
  // the result.
  const draft = await inPeriod('carry-forward execute', '2025-12')
  await book('2025-12', '6602', '2202', '120.50')
  const first = await inPeriod('carry-forward execute', '2025-12')
  // Number 1, although two booked vouchers and the removed draft came before it.
  expect(first).toMatchObject({ voucherNumber: 1, removedDraftVoucherIds: [draft.voucherId] })
  await post(first.voucherId)
  expect(await inPeriod('period close', '2025-12')).toEqual({
    carriedForward: true,
    nextPeriod: '2026-01',
    carriedCount: 3,
  })
  // The result, 500 − 120.50 = 379.50, lies on 4103 as a credit. With 1122 and 2202 that makes the
  // three balances carried, and together they come to zero.
  expect(await readOpening('2026-01')).toEqual({ 1122: 50000, 2202: -12050, 4103: -37950 })

  await book('2026-01', '1122', '6001', '100')
  await post((await inPeriod('carry-forward execute', '2026-01')).voucherId)
  // The months from February on hold no vouchers, so December is closed without carrying them
  // forward or closing them one by one.
  await inPeriod('period close', '2026-12')
  expect(await readOpening('2027-01')).toEqual({ 1122: 60000, 2202: -12050, 4103: -47950 })

  // Closed years open from the latest back, since a later close rests on the balances of the
  // earlier one.
  await expect(inPeriod('period reopen', '2025-12')).rejects.toThrow('存在后续已结账期间（2026-12）')
  await inPeriod('period reopen', '2026-12')
  await inPeriod('period reopen', '2025-12')
  await book('2025-12', '2202', '6602', '120.50')
  // The posted carry-forward voucher still contains the expense. Taking back first the posting and
  // then the audit makes it a draft again, which the next run can replace.
  const reversal = { voucherIds: [first.voucherId], reason: '费用有误', approvalTag: '批-1' }
  for (const action of ['unbookkeep', 'unaudit']) await type('voucher batch', { action, ...reversal })
  await post((await inPeriod('carry-forward execute', '2025-12')).voucherId)
  // The reversal brings 2202 to zero, so just 1122 and 4103 are carried.
  expect(await inPeriod('period close', '2025-12')).toMatchObject({ carriedCount: 2 })
  expect(await readOpening('2026-01')).toEqual({ 1122: 50000, 4103: -50000 })
  // 2026-12 has not been closed again, yet its successor follows the correction: 4103 is −(50000 +
  // 10000), and 2202 is gone.
  expect(await readOpening('2027-01')).toEqual({ 1122: 60000, 4103: -60000 })
})

test('several programs at once leave one carry-forward voucher, and one close in the log', async () => {
  await book('2025-12', '1122', '6001', '500')
  await typeAtOnce('carry-forward execute')
  const { existingVouchers } = await inPeriod('carry-forward preview', '2025-12')
  expect(existingVouchers).toMatchObject([{ voucherNumber: 1, status: 0 }])
  await post(existingVouchers[0].id)
  const closes = await typeAtOnce('period close')
  // Which process wins is open, hence the sorting. The winner carries 1122 and 4103; the other two
  // succeed as well but carry nothing.
  expect(closes.map((data) => data.carriedCount).sort()).toEqual([0, 0, 2])
  expect(getDatabase().prepare(`SELECT 1 FROM operation_logs WHERE module = 'period'`).all()).toHaveLength(1)
})

/** Three processes wait for the lock, and start together when it is given up. */
async function typeAtOnce(command: string) {
  const code = `
    import { runCliBatch } from './cli/runner.ts'
    import { getDatabase } from './main/database/connection.ts'
    import { setRuntimeContext } from './main/runtime/runtimeContext.ts'
    import { createTestRuntime } from './test/support/commandContext.ts'
    const runtime = createTestRuntime(process.env.BOOKS_ROOT)
    setRuntimeContext(runtime)
    getDatabase()
    ready()
    process.exit(await runCliBatch(runtime, '${command} --ledgerId 1 --period 2025-12'.split(' ')))`
  const processes = [1, 2, 3].map(() => startSecondProcess(code, { BOOKS_ROOT: runtime.appDataPath }))
  // Taken in the same turn as the starts, before any process can get to its command. The rollback
  // discards nothing, as nothing was written; it just frees the lock once all three have reported
  // ready.
  getDatabase().exec('BEGIN IMMEDIATE')
  await Promise.all(processes.map(({ ready }) => ready))
  getDatabase().exec('ROLLBACK')
  return Promise.all(processes.map(async ({ ended }) => JSON.parse(await ended).data))
}
