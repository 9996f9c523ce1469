import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { AuditLogState } from '../../../shared/contracts/auditLog.ts'
import { sqliteErrorCode } from '../../runtime/sqliteErrors.ts'

export type FileOperationKind =
  | 'backup_create'
  | 'archive_export'
  | 'electronic_voucher_import'
  | 'backup_restore'
  | 'backup_import'
  | 'backup_delete'
  | 'archive_delete'
  | 'audit_log_export'

export type FileOperationState = AuditLogState
export type CompensationState = 'not_needed' | 'pending' | 'completed' | 'failed'

/** What a command asks for. The same operation id always stands for the same request. */
export interface FileOperationIdentity {
  operationId: string
  kind: FileOperationKind
  actorId: number
  username: string
  ledgerId: number | null
  /** The SHA-256 of the values that define the request. */
  requestHash: string
}

/** An operation as the journal remembers it. */
export interface FileOperationRecord extends FileOperationSummary {
  recoveryPlan: Record<string, unknown>
  result: unknown
}

export interface FileOperationSummary extends Omit<FileOperationIdentity, 'kind'> {
  /** Another release may have left a kind that this one does not know. */
  kind: string
  state: FileOperationState
  attempt: number
  createdAt: string
  updatedAt: string
  startedAt: string | null
  finishedAt: string | null
  errorCode: string | null
  compensation: CompensationState
  completedSteps: string[]
}

const UUID_V4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i

export const SHA256_HEX = /^[0-9a-f]{64}$/

const REPORTED_FILE_ERRORS = ['ENOSPC', 'EACCES', 'EPERM', 'ENOENT', 'EEXIST', 'EXDEV', 'EBUSY', 'EIO']

/** The given operation id in lower case, or a new one when none is given. */
export function requireOperationId(value?: unknown): string {
  if (value === undefined) return randomUUID()
  if (typeof value !== 'string' || !UUID_V4.test(value)) throw new Error('operationId 必须是 UUID v4')
  return value.toLowerCase()
}

/** Without a plan the operation ended before it touched any file. */
export function hasRecoveryPlan({ recoveryPlan }: FileOperationRecord): boolean {
  return Object.keys(recoveryPlan).length > 0
}

/** The operation's container, or the folder of an import's attachments. The disk is not looked at. */
export function findOperationFolder({ recoveryPlan }: FileOperationRecord): string | undefined {
  const { parent, directory, assetPath } = recoveryPlan
  if (typeof parent === 'string' && typeof directory === 'string') return join(parent, directory)
  return typeof assetPath === 'string' ? assetPath : undefined
}

/** The category under which the journal keeps an error: never its message, which may name paths or people. */
export function classifyFileOperationError(error: unknown): string {
  const code = sqliteErrorCode(error) ?? (error as { code?: unknown } | null | undefined)?.code
  if (typeof code !== 'string') return 'OPERATION_FAILED'
  return /^SQLITE_[A-Z_]+$/.test(code) || REPORTED_FILE_ERRORS.includes(code) ? code : 'OPERATION_FAILED'
}
