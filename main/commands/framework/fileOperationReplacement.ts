import { ensurePrimaryDatabasePath } from '../../database/databaseLocation.ts'
import { withDatabaseReplacementLock } from '../../files/databaseSwitch/switchLock.ts'
import { reopenDatabase } from '../../services/databaseStart/init.ts'
import {
  type DatabaseRecoveryPlan,
  fileOperationDatabaseRecovery,
} from '../../services/operations/fileOperationDatabaseRecovery.ts'
import {
  type CommitCandidate,
  FileOperationLifecycle,
} from '../../services/operations/fileOperationLifecycle.ts'
import { refreshActor } from './authz.ts'
import { type CommandFileOperation, withOperationJournal } from './fileOperation.ts'
import type { CommandContext } from './types.ts'

/** What the step that replaces the books works with. */
export interface Replacement {
  /** The file of the books. */
  targetPath: string
  /** To be called in the last transaction of the new file, with what the command answers. */
  commitCandidate: CommitCandidate
  /** Tells the recovery of the files that move in with the new books. */
  planAssets(assets: Required<Omit<DatabaseRecoveryPlan, 'targetPath'>>): void
}

/**
 * Replaces the file of the books for a command, while no other process has it open. `replace` starts with the
 * user's rights of that moment and closes the books when it has read what it needs. However it ends, the context
 * gets open books again. The user's session may not exist in the new ones.
 */
export function runDatabaseReplacement<Result>(
  context: CommandContext,
  operation: CommandFileOperation,
  replace: (replacement: Replacement) => void,
): Result {
  // What bars the next start would bar the new books too, and an import that has happened would be told as failed.
  ensurePrimaryDatabasePath(context.runtime)
  const targetPath = context.db.location() ?? ''
  return withOperationJournal(context, operation, (journal, identity) =>
    new FileOperationLifecycle(journal, context.db).executeReplacement<Result>(
      identity,
      fileOperationDatabaseRecovery,
      (commitCandidate, lease) =>
        withDatabaseReplacementLock(targetPath, () => {
          const savePlan = (assets = {}) =>
            journal.saveRecoveryPlan(lease, identity.operationId, { targetPath, ...assets })
          savePlan()
          refreshActor(context)
          replace({ targetPath, commitCandidate, planAssets: savePlan })
        }),
      () => {
        if (!context.db.isOpen) context.db = reopenDatabase()
        return context.db
      },
    ),
  )
}
