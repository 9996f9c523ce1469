import { DatabaseSync, type SQLInputValue } from 'node:sqlite'
import type { AuditLogFilters, AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import { withSideFile } from '../../runtime/sqliteErrors.ts'
import { FileOperationJournal } from '../operations/fileOperationJournal.ts'
import { toInstantText, validateAuditLogFilters } from './auditLogFilters.ts'
import { joinAuditText } from './auditText.ts'
import { FILE_OPERATION_AUDIT_SQL } from './fileOperationAudit.ts'
import { operationLogAuditSql } from './operationLogAudit.ts'

const DEFAULT_LIMIT = 200

/** Each condition by the value that it needs; only those whose value is given take part. */
const CONDITIONS: Record<string, string> = {
  // The plus keeps the order of time: an index on these would find the rows and then sort all of them.
  ledgerId: '+ledger_id = :ledgerId',
  userId: '+user_id = :userId',
  module: '+module = :module',
  action: '+action = :action',
  status: 'status = :status',
  operationId: 'operation_id = :operationId',
  startTime: 'instant >= julianday(:startTime)',
  endTime: 'instant <= julianday(:endTime)',
  cursorTime: 'instant <= julianday(:cursorTime)',
  cursorId: '(instant, position, id) < (julianday(:cursorTime), abs(:cursorId), :cursorId)',
  keyword: `instr(${joinAuditText()}, lower(:keyword)) > 0`,
}

type OrderedRow = AuditLogRow & { instant: number; position: number }

/** One page of what happened, newest first: the operation log and the steps of file operations together. */
export function listAuditableOperations(db: DatabaseSync, filters: unknown = {}): AuditLogRow[] {
  validateAuditLogFilters(filters)
  const limit = filters.limit ?? DEFAULT_LIMIT
  // Each source gives its own page by its own index: merging two pages costs nothing, sorting all rows would.
  return [
    ...listNewest(db, operationLogAuditSql(filters.keyword?.trim()), filters, limit),
    ...listNewestSteps(db.location() ?? '', filters, limit),
  ]
    .sort((a, b) => b.instant - a.instant || b.position - a.position || b.id - a.id)
    .slice(0, limit)
    .map(({ instant: _instant, position: _position, ...row }) => row)
}

function listNewestSteps(databasePath: string, filters: AuditLogFilters, limit: number): OrderedRow[] {
  const journal = new FileOperationJournal(databasePath)
  try {
    const db = new DatabaseSync(journal.databasePath, { readOnly: true })
    try {
      return withSideFile(journal.databasePath, () =>
        listNewest(db, FILE_OPERATION_AUDIT_SQL, filters, limit),
      )
    } finally {
      db.close()
    }
  } finally {
    journal.close()
  }
}

function listNewest(db: DatabaseSync, source: string, filters: AuditLogFilters, limit: number): OrderedRow[] {
  const values = bindFilters(filters)
  const conditions = Object.keys(values).map((name) => CONDITIONS[name])
  const rows = db
    .prepare(
      `SELECT * FROM (${source}) WHERE ${['TRUE', ...conditions].join(' AND ')}
       ORDER BY instant DESC, position DESC LIMIT :limit`,
    )
    .all({ ...values, limit })
  return rows as unknown as OrderedRow[]
}

function bindFilters({
  startTime,
  endTime,
  cursor,
  ...filters
}: AuditLogFilters): Record<string, SQLInputValue> {
  const values: [name: string, value: SQLInputValue | undefined][] = [
    ['ledgerId', filters.ledgerId],
    ['userId', filters.userId],
    ['module', filters.module || undefined],
    ['action', filters.action || undefined],
    ['status', filters.status],
    ['operationId', filters.operationId || undefined],
    ['startTime', startTime && toInstantText(startTime)],
    // Ahead of the end time, for the index begins at the first of the two: a later page would read down from the end.
    ['cursorTime', cursor && toInstantText(cursor.createdAt)],
    ['endTime', endTime && toInstantText(endTime)],
    ['cursorId', cursor?.id],
    ['keyword', filters.keyword?.trim() || undefined],
  ]
  return Object.fromEntries(values.filter((entry) => entry[1] !== undefined)) as Record<string, SQLInputValue>
}
