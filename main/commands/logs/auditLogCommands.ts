/*
 * Lets administrators list the audit log page by page and export a page as CSV, either as text in
 * the answer or into a new file. Both commands check the rights first and read their rows through
 * listAuditableOperations. An export then looks for a following page and books itself in the
 * operation log. With a path it runs as a file operation: the file is prepared first, then commit
 * checks the rights again, books the export and builds the answer.
 */
import { resolve } from 'node:path'
import type {
  AuditLogCursor,
  AuditLogExport,
  AuditLogFilters,
  AuditLogRow,
} from '../../../shared/contracts/requests/auditLog.ts'
import { assertUsablePlace } from '../../files/userFile.ts'
import { withoutLinksAbove } from '../../runtime/withoutLinks.ts'
import { listAuditableOperations } from '../../services/logs/auditLog.ts'
import {
  fileOperationFileExportRecovery,
  prepareFileOperationFileExport,
} from '../../services/operations/fileOperationFileExport.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import { requireCommandAdmin } from '../framework/authz.ts'
import { normalizeExplicitFilePath } from '../framework/explicitFilePath.ts'
import { runFileOperation } from '../framework/fileOperation.ts'
import { appendActorOperationLog, exportOperationLogsAsCsv } from '../framework/operationLog.ts'
import { asCommandPayloadRecord } from '../framework/payloadNormalizers.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'

export const listAuditLogsCommand: Command<AuditLogRow[]> = (context, filters) =>
  withCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    return listAuditableOperations(context.db, filters)
  })

/** Exports one page as CSV, into a new file when a path is given. The answer tells where the next page begins. */
export const exportAuditLogsCommand: Command<AuditLogExport> = (context, payload = {}) =>
  withCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const request = asCommandPayloadRecord(payload, '导出操作日志 payload 格式不正确')
    // Only a missing value becomes the empty filter. Null is handed on and is left to the query to
    // judge.
    const filters = request.filters === undefined ? {} : request.filters
    const rows = listAuditableOperations(context.db, filters)
    const csv = exportOperationLogsAsCsv(rows)
    const page = { rowCount: rows.length, ...findNextPage(context, filters as AuditLogFilters, rows) }
    // The filters are put in after the spread, so a request without filters and one with an empty
    // object define the same operation.
    if (request.filePath !== undefined) return exportToFile(context, { ...request, filters }, csv, page)

    // The rows were read before this entry is booked, so an export does not contain itself.
    appendExportLog(context, { rowCount: rows.length, filePath: null })
    return { ...page, csv }
  })

function normalizeAuditExportPath(value: unknown): string {
  return normalizeExplicitFilePath(value, {
    missing: '导出文件路径不能为空',
    notAbsolute: '导出文件必须使用显式绝对路径',
    withoutDrive: '导出文件必须明确盘符或完整 UNC 共享路径',
  })
}

/**
 * A cursor exists only together with hasMore true, so callers must test hasMore before they read
 * it.
 */
type NextPage = { hasMore: false } | { hasMore: true; nextCursor: AuditLogCursor }

/**
 * Asks for one row beyond the last one instead of comparing the row count with the limit. With
 * rows 3, 2, 1 and a limit of 2, the cursor stands at 2 and row 1 is found. If the page had ended
 * at row 1, nothing would be found and no empty page would be announced.
 */
function findNextPage({ db }: CommandContext, filters: AuditLogFilters, rows: AuditLogRow[]): NextPage {
  const last = rows.at(-1)
  if (!last) return { hasMore: false }
  const nextCursor = { createdAt: last.created_at, id: last.id }
  const next = listAuditableOperations(db, { ...filters, cursor: nextCursor, limit: 1 })
  return next.length > 0 ? { hasMore: true, nextCursor } : { hasMore: false }
}

function exportToFile(
  context: CommandContext,
  request: Record<string, unknown>,
  csv: string,
  { rowCount, ...nextPage }: { rowCount: number } & NextPage,
): AuditLogExport {
  const operationId = requireOperationId(request.operationId)
  const filePath = normalizeAuditExportPath(request.filePath)
  assertUsablePlace(context.runtime, filePath)
  // A repeated id must come with the same path and filters. The CSV is left out on purpose: the
  // log may have grown since the first request, and the repeat still counts as the same operation.
  const definedBy = [resolve(filePath), request.filters]
  return runFileOperation(
    context,
    { operationId, kind: 'audit_log_export', ledgerId: null, definedBy },
    {
      handler: fileOperationFileExportRecovery,
      // Operations work behind no link.
      prepare: (journal, lease) =>
        prepareFileOperationFileExport(journal, lease, operationId, withoutLinksAbove(filePath), csv),
      commit() {
        // The rights may have been withdrawn while the file was being written. A throw here makes
        // the operation fail and take the file back.
        requireCommandAdmin(context.actor)
        appendExportLog(context, { operationId, rowCount })
        // The caller gets the path as it was given, not the one with the links resolved that the
        // file was written through.
        return { operationId, rowCount, filePath, ...nextPage }
      },
    },
  )
}

function appendExportLog(context: CommandContext, details: object): void {
  appendActorOperationLog(context, { module: 'audit_log', action: 'export', details })
}
