import type { DatabaseSync } from 'node:sqlite'
import { prepareOnce } from '../../database/prepareOnce.ts'

/** One line of the business audit trail: who did what to which object. */
export interface OperationLogInput {
  ledgerId?: number | null
  userId?: number | null
  username?: string | null
  module: string
  action: string
  targetType?: string | null
  targetId?: number | string | null
  reason?: string | null
  approvalTag?: string | null
  /** Administrators see `state`, `operationId`, `rowCount`, `entryCount` and `period`; the rest stays here. */
  details?: unknown
}

/** Writes the row in the caller's transaction, so that no change is stored without it, and returns its id. */
export function appendOperationLog(db: DatabaseSync, input: OperationLogInput): number {
  const { lastInsertRowid } = prepareOnce(
    db,
    `INSERT INTO operation_logs (ledger_id, user_id, username, module, action, target_type, target_id,
       reason, approval_tag, details_json, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, strftime('%Y-%m-%dT%H:%M:%fZ', 'now'))`,
  ).run(
    input.ledgerId ?? null,
    input.userId ?? null,
    normalizeOptionalText(input.username),
    input.module.trim(),
    input.action.trim(),
    normalizeOptionalText(input.targetType),
    input.targetId == null ? null : String(input.targetId),
    normalizeOptionalText(input.reason),
    normalizeOptionalText(input.approvalTag),
    JSON.stringify(input.details ?? {}),
  )
  return Number(lastInsertRowid)
}

function normalizeOptionalText(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null
}
