import { assertSynchronousOperation, auditedTransaction } from '../../database/auditedTransaction.ts'
import { refreshActor } from './authz.ts'
import { withCommandResult } from './result.ts'
import type { CommandContext, CommandResult } from './types.ts'

/**
 * The envelope of commands that write. The whole operation, its operation-log rows included, is one write
 * transaction: all of it is stored or nothing. The session is checked once more under the write lock, so that
 * rights withdrawn by another process count before anything is written.
 */
export function withAuditedCommandResult<Data>(
  context: CommandContext,
  operation: () => Data,
): Promise<CommandResult<Data>> {
  return withCommandResult(context, () => writeAudited(context, operation))
}

/** The write half of a command that has to wait for a file first, with the rights that the user has by then. */
export function writeAudited<Data>(context: CommandContext, operation: () => Data): Data {
  assertSynchronousOperation(operation)
  return auditedTransaction(context.db, () => {
    refreshActor(context)
    return operation()
  })
}
