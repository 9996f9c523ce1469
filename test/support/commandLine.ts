import { afterAll, beforeAll } from 'vitest'
import { runCliBatch } from '../../cli/runner.ts'
import { saveCliSession } from '../../cli/session/sessionStore.ts'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import { clearRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import type { UserPermissions } from '../../shared/contracts/permissions.ts'
import { createTestContext, createTestRuntime } from './commandContext.ts'
import { capturePrinted } from './printedOutput.ts'
import { createRemovableFolder } from './temporaryFolder.ts'

/** A command line on books of its own, for all tests of a file. */
export function setUpCommandLine() {
  const { path: folder, remove } = createRemovableFolder()
  const runtime = createTestRuntime(folder)
  beforeAll(() => {
    setRuntimeContext(runtime)
    initializeDatabase({ initialAdminPassword: 'geheim' })
  })
  afterAll(() => {
    closeDatabase()
    clearRuntimeContext()
    remove()
  })

  return {
    folder,
    runtime,
    /** Signs in as a new user with these rights, and answers the user's id. */
    signIn(permissions: UserPermissions = {}): number {
      const actor = createTestContext({ db: getDatabase(), permissions }).actor!
      saveCliSession(runtime, actor)
      return actor.id
    },
    /** The printed result beside the exit code: `await run('settings system-get')`. */
    async run(words: string, payload?: object) {
      const argv = [...words.split(' '), ...(payload ? ['--payload-json', JSON.stringify(payload)] : [])]
      const { value: exitCode, stdout, stderr } = await capturePrinted(() => runCliBatch(runtime, argv))
      return { exitCode, ...JSON.parse(stdout || stderr) }
    },
    /** What this user has left in the operation log. */
    listLogged: (userId: number) =>
      getDatabase()
        .prepare('SELECT action, details_json FROM operation_logs WHERE user_id = ? ORDER BY id')
        .all(userId)
        .map((row) => ({ action: row.action, ...JSON.parse(String(row.details_json)) })),
  }
}
