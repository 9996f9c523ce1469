/*
 * Calls each listed command through the command line and compares the handlers of the screens with
 * the names in the contract, so that an entry without working code behind it is noticed.
 */
import { expect, test } from 'vitest'
import { executeCliCommand } from '../cli/executor.ts'
import { listCommandHelpEntries } from '../main/commands/catalog/catalog.ts'
import { getDatabase } from '../main/database/connection.ts'
import { registerIpcHandlers } from '../main/ipc/registerIpcHandlers.ts'
import { REQUEST_NAMES } from '../shared/contracts/ipc.ts'
import { setUpCommandLine } from './support/commandLine.ts'
import { createTestIpc } from './support/ipc.ts'

const { runtime, signIn } = setUpCommandLine()

// Only a command answers with a result, be it a refusal: whatever fails on the way to it throws.
test.each(listCommandHelpEntries())('$command reaches its command', async ({ domain, action }) => {
  signIn()
  // The payload is empty, so many commands may refuse; a refusal still shows the command was
  // reached.
  const result = await executeCliCommand(runtime, { domain, action, payload: {}, outputMode: 'json' })
  expect(result.status).toMatch(/^(success|error)$/)
  // Such words point to a programming error that was turned into a result.
  expect(result.error?.message ?? '').not.toMatch(/undefined|is not (a function|iterable)/)
})

test('every request of the screens has a handler, and no other', () => {
  const ipc = createTestIpc(getDatabase(), runtime)
  registerIpcHandlers(ipc)
  expect(ipc.messages.requestNames().sort()).toEqual([...REQUEST_NAMES].sort())
})
