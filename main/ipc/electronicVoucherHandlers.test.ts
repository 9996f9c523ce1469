/*
 * Takes one electronic document through import, verification, parsing and conversion, then
 * compares the contexts in the runtime log. The calls work on record 1, which the import creates,
 * so their order matters. The log may tell which data were sent, but not their content.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { EXTRACT, MANUAL_PASS, openDocumentBooks } from '../../test/support/features/documentBooks.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { registerElectronicVoucherHandlers } from './electronicVoucherHandlers.ts'

test('the runtime log tells which data of a document were sent, not what they say', async () => {
  const { db, runtime, clerk, writeSource } = await openDocumentBooks()
  const ipc = createTestIpc(db, runtime)
  registerElectronicVoucherHandlers(ipc)
  const window = ipc.openWindow(clerk.actor)
  const call = (action: string, request: unknown) =>
    ipc.messages.call(window, `electronicVoucher:${action}`, request)

  // The blank sourceNumber is there on purpose: it must be logged as not given.
  await call('import', { ledgerId: 1, sourcePath: writeSource('发票.pdf'), sourceNumber: ' ' })
  await call('verify', { recordId: 1, ...MANUAL_PASS })
  await call('parse', { recordId: 1, ...EXTRACT })
  await call('convert', { recordId: 1, voucherWord: '收' })
  // The refused link and the rejected list leave no context behind: six calls, four records below.
  // Neither channel declares telemetry.
  expect(await call('link', { recordId: 1 })).toMatchObject({ success: false, errorCode: 'CONFLICT' })
  await expect(call('list', 9)).rejects.toThrow('登录态已失效或无权访问，请重新登录')

  const logs = join(runtime.userDataPath, 'logs')
  // Reads whatever files the logs folder holds, so the test need not know their names, and splits
  // them into one JSON record per line.
  const lines = readdirSync(logs).flatMap((name) => readFileSync(join(logs, name), 'utf8').trim().split('\n'))
  expect(lines.map((line) => JSON.parse(line).context)).toEqual([
    { ledgerId: 1, hasSourceNumber: false, hasSourceDate: false, hasAmountCents: false },
    { recordId: 1, requestedStatus: 'verified', verificationMethod: 'manual' },
    {
      recordId: 1,
      hasSourceNumber: true,
      hasSourceDate: true,
      hasAmountCents: true,
      hasCounterpartName: false,
    },
    { recordId: 1, voucherDate: null, voucherWord: '收' },
  ])
})
