/*
 * Appends an operation log row whose target is the acting user; without an actor `targetId` is
 * undefined.
 */
import { appendActorOperationLog } from '../framework/operationLog.ts'
import type { CommandContext } from '../framework/types.ts'

/** Logs what users change for themselves. */
export function logPreferenceChange(context: CommandContext, action: string, details?: object): void {
  appendActorOperationLog(context, {
    module: 'settings',
    action,
    targetType: 'user_preference',
    targetId: context.actor?.id,
    details,
  })
}
