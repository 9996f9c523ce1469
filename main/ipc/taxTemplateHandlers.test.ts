/*
 * Runs the two tax template requests through fake windows and scripted dialogs: choosing an output
 * folder and exporting an annual template. Each test starts from a newly opened database with one
 * npo ledger and an administrator. The helpers open another window for each call, so a folder
 * remembered between calls has to come from the database. Dialog answers are queued in advance and
 * used up in order.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import type { CommandActor } from '../security/sessionIdentity.ts'
import { registerReportingHandlers } from './reportHandlers.ts'

const STEM = '协会_税务模板_2026年年报_2026-01-01_2026-12-31'

let db: DatabaseSync
let ipc: TestIpc
let admin: CommandActor | null

beforeEach(async () => {
  db = openTestDatabase()
  const context = createTestContext({ db, isAdmin: true })
  admin = context.actor
  await createTestLedger(context, { name: '协会', standard: 'npo' })
  db.exec(`UPDATE ledgers SET taxpayer_identification_number = '5111'`)
  ipc = createTestIpc(db, createTestRuntime(createTemporaryFolder()))
  registerReportingHandlers(ipc)
})

/**
 * The default is read at call time, after beforeEach has set the administrator. Only undefined
 * brings it in, so passing null really opens a window without a user.
 */
const choose = (actor = admin) =>
  ipc.messages.call(ipc.openWindow(actor), 'report:chooseTaxTemplateDirectory')
const exportYear = (fields?: object, actor = admin) =>
  ipc.messages.call(ipc.openWindow(actor), 'report:exportTaxTemplate', {
    ledgerId: 1,
    declarationType: 'annual',
    year: 2026,
    ...fields,
  })

test('each user has a folder of their own, in which no export goes over another', async () => {
  const [chosen, named] = [createTemporaryFolder(), createTemporaryFolder()]
  const documents = join(ipc.runtime.documentsPath, 'Zelk Accounting', '税务模板')
  ipc.dialogs.answers.chooseFolder.push(chosen, null)
  expect(await choose()).toEqual({ success: true, directoryPath: chosen })
  expect(await choose()).toEqual({ success: false, cancelled: true })
  expect(ipc.dialogs.asked.map(({ args }) => args[1])).toMatchObject([
    { defaultPath: documents },
    { defaultPath: chosen },
  ])
  expect(await exportYear()).toMatchObject({ success: true, filePath: join(chosen, `${STEM}.xlsx`) })

  // This export makes the named folder the remembered one. The next names the chosen folder but a
  // ledger 9 that was never created, and leaves the memory alone, so the third lands beside the
  // first and gets " (2)".
  await exportYear({ directoryPath: named })
  await exportYear({ directoryPath: chosen, ledgerId: 9 })
  await exportYear()
  expect(readdirSync(named).sort()).toEqual([`${STEM} (2).xlsx`, `${STEM}.xlsx`])

  // The clerk has exported nothing yet, so the administrator's folder must not show up here.
  const clerk = createTestContext({ db, ledgerIds: [1] }).actor
  expect(await exportYear({}, clerk)).toMatchObject({ filePath: join(documents, `${STEM}.xlsx`) })
})

test('a remembered folder that is gone is not made anew: the user is asked for another', async () => {
  const [stick, other] = [join(createTemporaryFolder(), 'stick'), createTemporaryFolder()]
  // The stick path is only a string and no folder is made for it. The answers serve, in order, the
  // choice, a cancelled export and two exports sent elsewhere.
  ipc.dialogs.answers.chooseFolder.push(stick, null, other, other)
  await choose()
  expect(await exportYear()).toEqual({ success: false, cancelled: true })
  expect(await exportYear()).toMatchObject({ success: true, filePath: join(other, `${STEM}.xlsx`) })
  expect(await exportYear({ directoryPath: stick })).toMatchObject({
    filePath: join(other, `${STEM} (2).xlsx`),
  })
  expect(existsSync(stick)).toBe(false)
  expect(ipc.dialogs.asked.at(-1)!.args[1]).toMatchObject({ title: expect.stringContaining(stick) })
})

test('a wrong period, a window without a user and a session that has ended are told apart', async () => {
  const failure = (errorCode: string, error: string) => ({
    success: false,
    errorCode,
    error,
    errorDetails: null,
  })
  expect(await exportYear({ year: 0 })).toEqual(failure('VALIDATION_ERROR', '申报年度不合法'))
  expect(await exportYear({}, null)).toEqual(failure('AUTH_REQUIRED', '请先登录'))
  expect(await choose(null)).toEqual(failure('AUTH_REQUIRED', '请先登录'))
  // The window still holds its user and only the session row is gone, which gives another code
  // than a window that never had a user.
  db.exec('DELETE FROM auth_sessions')
  expect(await exportYear()).toEqual(failure('INTERNAL_ERROR', '登录态已失效或无权访问，请重新登录'))
})
