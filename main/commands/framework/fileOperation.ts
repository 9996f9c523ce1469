import { createHash } from 'node:crypto'
import { FileOperationJournal } from '../../services/operations/fileOperationJournal.ts'
import type { FileOperationLease } from '../../services/operations/fileOperationLease.ts'
import { FileOperationLifecycle } from '../../services/operations/fileOperationLifecycle.ts'
import type { FileOperationHandler } from '../../services/operations/fileOperationReconciliation.ts'
import type { FileOperationKind } from '../../services/operations/fileOperationRecord.ts'
import { refreshActor, requireCommandActor } from './authz.ts'
import { fileOperationCommandError } from './fileOperationError.ts'
import type { CommandContext } from './types.ts'

export interface CommandFileOperation {
  operationId: string
  kind: FileOperationKind
  ledgerId: number | null
  /** The values that tell this request from another one; the same id must always bring the same. */
  definedBy: unknown[]
}

/** The file side of an operation, and the bookings that belong to it. */
export interface FileOperationSteps<Result> {
  handler: FileOperationHandler
  prepare(journal: FileOperationJournal, lease: FileOperationLease): void
  /** Runs in the write transaction with the user's rights of that moment; check again what they must allow. */
  commit(): Result
}

/**
 * Changes files and books together for a command: after a crash both changes stand, or neither. Every failure
 * reaches the user with the operation's id and with where the journal has left it.
 */
export function runFileOperation<Result>(
  context: CommandContext,
  { operationId, kind, ledgerId, definedBy }: CommandFileOperation,
  { handler, prepare, commit }: FileOperationSteps<Result>,
): Result {
  const { id: actorId, username } = requireCommandActor(context.actor)
  const requestHash = createHash('sha256').update(JSON.stringify(definedBy)).digest('hex')
  const journal = new FileOperationJournal(context.db.location() ?? '')
  try {
    return new FileOperationLifecycle(journal, context.db).execute(
      { operationId, kind, actorId, username, ledgerId, requestHash },
      handler,
      (lease) => prepare(journal, lease),
      () => {
        refreshActor(context)
        return commit()
      },
    )
  } catch (error) {
    throw fileOperationCommandError(error, operationId, journal)
  } finally {
    journal.close()
  }
}
