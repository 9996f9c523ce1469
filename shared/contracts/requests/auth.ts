import type { UserPermissions } from '../permissions.ts'
import type { LegacyIpcResult } from '../reply.ts'

/** A user as screens and the command line see it: without password and sessions. */
export interface UserOutput {
  id: number
  username: string
  realName: string
  permissions: UserPermissions
  isAdmin: boolean
  isEnabled: boolean
  /** Ascending; empty for an administrator, who reaches every ledger. */
  ledgerIds: number[]
}

export interface CreateUserPayload {
  username: string
  realName: string
  /** The empty text is an account without a password. */
  password: string
  permissions?: UserPermissions
  ledgerIds?: number[]
}

/** What is absent stays as it is. Of an administrator neither permissions nor ledgers can be changed. */
export interface UpdateUserPayload {
  id: number
  realName?: string
  password?: string
  permissions?: UserPermissions
  ledgerIds?: number[]
  isAdmin?: boolean
  isEnabled?: boolean
}

export interface AuthRequests {
  /** Signs this window in; a refusal carries its message alone. */
  login(username: string, password: string): Promise<LegacyIpcResult<{ user: UserOutput }>>
  logout(): Promise<LegacyIpcResult>
  listUsers(): Promise<UserOutput[]>
  createUser(user: CreateUserPayload): Promise<LegacyIpcResult>
  updateUser(changes: UpdateUserPayload): Promise<LegacyIpcResult>
  deleteUser(userId: number): Promise<LegacyIpcResult>
}
