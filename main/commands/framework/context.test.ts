/*
 * Checks that opening a context for a saved session and writing a context diagnostic leave the
 * right entries in the runtime log. Each test starts on a fresh temporary folder with a runtime
 * built on it, and the log files below that folder are read back as evidence.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { closeDatabase } from '../../database/connection.ts'
import { clearRuntimeContext, type RuntimeContext, setRuntimeContext } from '../../runtime/runtimeContext.ts'
import { createSessionCommandContext } from './context.ts'
import { writeContextDiagnostic } from './contextDiagnostics.ts'

let folder: string
let runtime: RuntimeContext

beforeEach(() => {
  folder = createTemporaryFolder()
  runtime = createTestRuntime(folder)
  setRuntimeContext(runtime)
})

// The stubbed environment must be undone here, or the debug switch set by one test would reach the
// next.
afterEach(() => {
  closeDatabase()
  clearRuntimeContext()
  vi.unstubAllEnvs()
})

/**
 * Each log line is one JSON object. Trimming drops the final newline, which would otherwise give
 * an empty piece that JSON.parse rejects.
 */
function readLog(): Record<string, unknown>[] {
  const logs = join(runtime.userDataPath, 'logs')
  const lines = readdirSync(logs).flatMap((name) => readFileSync(join(logs, name), 'utf8').trim().split('\n'))
  return lines.map((line) => JSON.parse(line))
}

test('a saved session that meets unreadable books is refused, and the error log tells why', () => {
  // A folder stands where the books should be.
  mkdirSync(join(runtime.userDataPath, 'zelk-accounting.db'), { recursive: true })
  const session = { userId: 1, authRevision: 1, token: 'a'.repeat(64), createdAt: '2025-01-01T00:00:00.000Z' }
  // No database is passed, so the context opens the books itself, and that failure is turned into
  // the same refusal as an ended session.
  expect(() => createSessionCommandContext({ runtime, session, outputMode: 'json' })).toThrow(
    expect.objectContaining({ code: 'UNAUTHORIZED', message: '登录态已失效或无权访问，请重新登录' }),
  )
  expect(readLog()).toEqual([
    expect.objectContaining({ event: 'session.unusable', errorMessage: expect.any(String) }),
  ])
})

test('diagnostics tell where a command wrote, and only when they are asked for', () => {
  const diagnostic = {
    event: 'ledger.create.context',
    db: openTestDatabase(),
    context: { ledgerId: 3, cwd: 'own' },
  }
  vi.stubEnv('ZELKACC_CONTEXT_DEBUG', '1')
  writeContextDiagnostic(runtime, diagnostic)
  // Only the exact text '1' switches diagnostics on, so this second call writes nothing and a
  // single entry is expected.
  vi.stubEnv('ZELKACC_CONTEXT_DEBUG', 'true')
  writeContextDiagnostic(runtime, diagnostic)
  expect(readLog()).toEqual([
    expect.objectContaining({
      event: 'ledger.create.context',
      context: expect.objectContaining({
        databasePath: null,
        userDataPath: runtime.userDataPath,
        ledgerId: 3,
        cwd: 'own',
      }),
    }),
  ])
})
