/*
 * Sends error reports from a page in which nobody has signed in, and reads the error log
 * afterwards. Two malformed reports go first, so the valid one also shows that the handler
 * survived them.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { RENDERER_ERROR_MESSAGE } from '../../shared/contracts/ipc.ts'
import { createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { getErrorLogFilePath } from '../services/logs/errorLog.ts'
import { registerDiagnosticsHandlers } from './diagnosticsHandlers.ts'

test('errors of a page reach the log, and a report that is none harms nobody', () => {
  const folder = createTemporaryFolder()
  const ipc = createTestIpc(openTestDatabase(), createTestRuntime(folder))
  registerDiagnosticsHandlers(ipc)
  const page = ipc.openWindow()
  for (const report of [null, { type: 'error', message: 7 }, { type: 'error', message: '金额无效' }])
    ipc.messages.tell(page, RENDERER_ERROR_MESSAGE, report)
  const log = readFileSync(getErrorLogFilePath(ipc.runtime.userDataPath), 'utf8')
  // The whole file is parsed as one JSON value. A second record would make the parse fail, so this
  // also proves that the malformed reports left nothing.
  expect(JSON.parse(log)).toMatchObject({ source: 'renderer', errorMessage: '金额无效' })
})
