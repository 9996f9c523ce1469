/*
 * Provides the work that the crash tests interrupt and the start that precedes it, for use in the
 * test's own process and in the one to be killed. start() opens the books in a folder and returns
 * the administrator's context, which is then handed to an entry of WORK. The ids and folder names
 * are fixed, so the books must have been prepared to match.
 */
import { join } from 'node:path'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import { createBackupCommand, deleteBackupCommand } from '../../main/commands/packages/backupCommands.ts'
import { importBackupCommand } from '../../main/commands/packages/backupImportCommand.ts'
import { restoreBackupCommand } from '../../main/commands/packages/backupRestoreCommand.ts'
import { getDatabase } from '../../main/database/connection.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { runCommand } from '../support/books.ts'

/** What a process can be killed in, on books with ledger 1, two backups of it and a snapshot. */
export const WORK = {
  create: (admin: CommandContext) =>
    runCommand(admin, createBackupCommand, {
      ledgerId: 1,
      directoryPath: join(admin.runtime.appDataPath, 'backups'),
    }),
  // Takes backup 2, while the deletion takes backup 1.
  import: (admin: CommandContext) => runCommand(admin, importBackupCommand, { backupId: 2 }),
  delete: (admin: CommandContext) => runCommand(admin, deleteBackupCommand, { backupId: 1 }),
  restore: (admin: CommandContext) =>
    runCommand(admin, restoreBackupCommand, {
      packagePath: join(admin.runtime.appDataPath, 'snapshot'),
    }),
}

/** Starts like the installed application, and signs the administrator in. */
export function start(appDataPath: string): CommandContext {
  // The context comes first, because the database is opened without a path and is found through
  // it.
  setRuntimeContext(createNodeRuntimeContext({ appDataPath, isDevelopment: false }))
  initializeDatabase()
  const db = getDatabase()
  return createCommandContext({ actor: resolveSessionActor(db, issueSession(db, 1), 'cli') })
}
