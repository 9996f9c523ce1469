import { createHash } from 'node:crypto'
import { FileOperationJournal } from '../../services/operations/fileOperationJournal.ts'
import type { FileOperationLease } from '../../services/operations/fileOperationLease.ts'
import { FileOperationLifecycle } from '../../services/operations/fileOperationLifecycle.ts'
import type { FileOperationHandler } from '../../services/operations/fileOperationReconciliation.ts'
import type {
  FileOperationIdentity,
  FileOperationKind,
} from '../../services/operations/fileOperationRecord.ts'
import { refreshActor, requireCommandActor } from './authz.ts'
import { fileOperationCommandError } from './fileOperationError.ts'
import type { CommandContext } from './types.ts'

export interface FileOperationRequest {
  ledgerId: number | null
  /** The values that tell this request from another one; the same id must always bring the same. */
  definedBy: unknown[]
}

/** With `describe` where finding out what is asked for can fail itself, or needs the journal. */
export type CommandFileOperation = { operationId: string; kind: FileOperationKind } & (
  | FileOperationRequest
  | { describe(journal: FileOperationJournal): FileOperationRequest }
)

/** The file side of an operation, and the bookings that belong to it. */
export interface FileOperationSteps<Result> {
  handler: FileOperationHandler
  prepare(journal: FileOperationJournal, lease: FileOperationLease): void
  /** Runs in the write transaction with the user's rights of that moment; check again what they must allow. */
  commit(): Result
}

/** Changes files and books together for a command: after a crash both changes stand, or neither. */
export function runFileOperation<Result>(
  context: CommandContext,
  operation: CommandFileOperation,
  { handler, prepare, commit }: FileOperationSteps<Result>,
): Result {
  return withOperationJournal(context, operation, (journal, identity) =>
    new FileOperationLifecycle(journal, context.db).execute(
      identity,
      handler,
      (lease) => prepare(journal, lease),
      () => {
        refreshActor(context)
        return commit()
      },
    ),
  )
}

/** Every failure reaches the user with the operation's id and with where the journal has left it. */
export function withOperationJournal<Result>(
  { db, actor }: CommandContext,
  operation: CommandFileOperation,
  run: (journal: FileOperationJournal, identity: FileOperationIdentity) => Result,
): Result {
  const { id: actorId, username } = requireCommandActor(actor)
  const { operationId, kind } = operation
  const journal = new FileOperationJournal(db.location() ?? '')
  try {
    const { ledgerId, definedBy } = 'describe' in operation ? operation.describe(journal) : operation
    const requestHash = createHash('sha256').update(JSON.stringify(definedBy)).digest('hex')
    return run(journal, { operationId, kind, actorId, username, ledgerId, requestHash })
  } catch (error) {
    throw fileOperationCommandError(error, operationId, journal)
  } finally {
    journal.close()
  }
}
