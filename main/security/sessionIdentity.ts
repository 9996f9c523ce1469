import type { UserPermissions } from '../../shared/contracts/permissions.ts'
import { isPositiveInteger } from '../../shared/isPositiveInteger.ts'
import { isRecord } from '../../shared/isRecord.ts'

/** What a signed-in user holds. The database keeps only the token's hash. */
export interface SessionIdentity {
  userId: number
  authRevision: number
  /** 64 lower-case hexadecimal digits; the secret of the session. */
  token: string
  /** ISO 8601 in UTC with milliseconds. */
  createdAt: string
}

/** The signed-in user as a command sees it, resolved anew for every command. */
export interface CommandActor {
  id: number
  username: string
  permissions: UserPermissions
  isAdmin: boolean
  source: 'cli' | 'ipc'
  session: SessionIdentity
}

/** Tells the shape only; whether the session still stands is for the database to say. */
export function isSessionIdentity(value: unknown): value is SessionIdentity {
  return (
    isRecord(value) &&
    isPositiveInteger(value.userId) &&
    isPositiveInteger(value.authRevision) &&
    typeof value.token === 'string' &&
    /^[0-9a-f]{64}$/.test(value.token) &&
    typeof value.createdAt === 'string' &&
    !Number.isNaN(Date.parse(value.createdAt))
  )
}
