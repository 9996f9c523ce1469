import type { AuditLogState } from '../auditLog.ts'

/** A member that is absent sets no condition; null is refused. */
export interface AuditLogFilters {
  ledgerId?: number
  userId?: number
  module?: string
  action?: string
  status?: AuditLogState
  operationId?: string
  /** Found anywhere in the texts of a row, Latin letters in either case. */
  keyword?: string
  /** Both ends count, each an instant with its zone. */
  startTime?: string
  endTime?: string
  /** The last row of the page before. */
  cursor?: AuditLogCursor
  /** From 1 to 1000; 200 when absent. */
  limit?: number
}

export interface AuditLogCursor {
  createdAt: string
  id: number
}

/** What administrators see of an operation. Steps of file operations carry negative ids. */
export interface AuditLogRow {
  id: number
  ledger_id: number | null
  user_id: number | null
  username: string | null
  module: string
  action: string
  target_type: string | null
  target_id: string | null
  reason: string | null
  approval_tag: string | null
  created_at: string
  status: AuditLogState
  operation_id: string | null
  details_json: string
}

export interface AuditLogExport {
  rowCount: number
  hasMore: boolean
  nextCursor?: AuditLogCursor
  /** Without a file to write to, the text itself. */
  csv?: string
  operationId?: string
  filePath?: string
}

export interface AuditLogExportRequest {
  filters?: AuditLogFilters
  operationId?: string
  /** Asks the user for the file in a dialog. */
  choosePath?: boolean
  filePath?: string
}

export type AuditLogExportReply =
  | ({ success: true } & AuditLogExport)
  | {
      success: false
      error?: string
      errorCode?: string
      /** A failed file operation tells here its id and where it was left. */
      details?: Record<string, unknown> | null
      cancelled?: true
    }

export interface AuditLogRequests {
  list(filters?: AuditLogFilters): Promise<AuditLogRow[]>
  export(request: AuditLogExportRequest): Promise<AuditLogExportReply>
}
