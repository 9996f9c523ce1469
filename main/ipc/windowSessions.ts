import type { RequestEvent } from '../../platform/messages.ts'
import type { PermissionKey } from '../../shared/contracts/permissions.ts'
import {
  requireCommandActor,
  requireCommandAdmin,
  requireCommandLedgerAccess,
  requireCommandPermission,
} from '../commands/framework/authz.ts'
import { createCommandContext } from '../commands/framework/context.ts'
import { logSessionFailure } from '../commands/framework/sessionFailure.ts'
import type { CommandContext } from '../commands/framework/types.ts'
import { resolveSessionActor, sessionDenied } from '../security/sessionAuthority.ts'
import type { CommandActor } from '../security/sessionIdentity.ts'
import { isSessionIdentity } from '../security/sessionIdentity.ts'
import type { IpcServices } from './ipcServices.ts'

/** What is needed to tell who asks. */
type SessionServices = Pick<IpcServices, 'getDatabase' | 'runtime' | 'windowSessions'>

/** Binds a session that was just issued to the page that signed in, in place of an earlier one. */
export function setSessionByEvent(
  { windowSessions }: Pick<IpcServices, 'windowSessions'>,
  { sender }: RequestEvent,
  { session }: CommandActor,
): void {
  if (!isSessionIdentity(session)) throw sessionDenied()
  if (!windowSessions.has(sender.id)) sender.onceDestroyed(() => windowSessions.delete(sender.id))
  windowSessions.set(sender.id, { ...session })
}

export function clearSessionByEvent(
  { windowSessions }: Pick<IpcServices, 'windowSessions'>,
  { sender }: RequestEvent,
): void {
  if (windowSessions.has(sender.id)) windowSessions.set(sender.id, null)
}

/** The page's user with the rights of this moment; null when nobody has signed in there. */
export function getSessionByEvent(services: SessionServices, event: RequestEvent): CommandActor | null {
  const session = services.windowSessions.get(event.sender.id)
  if (!session) return null
  try {
    return resolveSessionActor(services.getDatabase(), session, 'ipc')
  } catch (denied) {
    clearSessionByEvent(services, event)
    logSessionFailure(services.runtime, denied)
    throw denied
  }
}

/** What a command runs with when a window asks for it. */
export function createCommandContextFromEvent(
  services: SessionServices,
  event: RequestEvent,
): CommandContext {
  const { windowSessions, runtime } = services
  const { id } = event.sender
  const actor = getSessionByEvent(services, event)
  const asked = windowSessions.get(id)
  return createCommandContext({
    db: services.getDatabase(),
    runtime,
    actor,
    takeSession(session) {
      // Nobody else who has signed in there meanwhile is put out, and no page that has gone comes back.
      if (asked && windowSessions.get(id) === asked) windowSessions.set(id, session)
    },
  })
}

// Guards for handlers that open a dialog or read a file before their command runs.

export function requireAuth(services: SessionServices, event: RequestEvent): CommandActor {
  return requireCommandActor(getSessionByEvent(services, event))
}

export function requireAdmin(services: SessionServices, event: RequestEvent): CommandActor {
  return requireCommandAdmin(getSessionByEvent(services, event))
}

export function requirePermission(
  services: SessionServices,
  event: RequestEvent,
  permission: PermissionKey,
): CommandActor {
  return requireCommandPermission(getSessionByEvent(services, event), permission)
}

export function requireLedgerAccess(
  services: SessionServices,
  event: RequestEvent,
  ledgerId: number,
): CommandActor {
  return requireCommandLedgerAccess(services.getDatabase(), getSessionByEvent(services, event), ledgerId)
}
