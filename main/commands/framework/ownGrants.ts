import type { DatabaseSync } from 'node:sqlite'
import { isSessionValid, issueSession } from '../../security/sessionAuthority.ts'
import { writeAudited } from './auditedResult.ts'
import { withCommandResult } from './result.ts'
import type { CommandContext, CommandResult } from './types.ts'

// Every change of a user's grants ends all of that user's sessions. Some users change their own: whoever makes a ledger
// is granted it, and whoever deletes one loses the grant. Their window goes on in a fresh session.

/** The envelope of a writing command by which users may change their own grants. */
export function withOwnGrantsResult<Data>(
  context: CommandContext,
  operation: () => Data,
): Promise<CommandResult<Data>> {
  return withCommandResult(context, () => {
    const { data, goOn } = writeAudited(context, () => ({
      data: operation(),
      goOn: renewSession(context, context.db),
    }))
    goOn()
    return data
  })
}

/**
 * Comes last in the transaction that changes the grants, where the user's session was found valid: so the fresh one is
 * stored with the change or not at all, and whatever ends the user's sessions later ends it too. The returned function
 * hands it to the window, and is for afterwards. A command line has no such place, and must sign in again.
 */
export function renewSession({ actor, takeSession }: CommandContext, db: DatabaseSync): () => void {
  if (!actor || !takeSession || isSessionValid(db, actor.session)) return () => {}
  const session = issueSession(db, actor.id)
  return () => takeSession(session)
}
