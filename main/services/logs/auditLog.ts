import { DatabaseSync, type SQLInputValue } from 'node:sqlite'
import { AUDIT_LOG_STATES } from '../../../shared/contracts/auditLog.ts'
import type { AuditLogFilters, AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import { FileOperationJournal } from '../operations/fileOperationJournal.ts'
import { toInstantText, validateAuditLogFilters } from './auditLogFilters.ts'
import { FILE_OPERATION_AUDIT_SQL } from './fileOperationAudit.ts'

const DEFAULT_LIMIT = 200

/** The state that the writer noted; an operation that noted none has succeeded. */
const STATE_SQL = `CASE details_json ->> '$.state'
  ${AUDIT_LOG_STATES.map((state) => `WHEN '${state}' THEN '${state}'`).join(' ')} ELSE 'succeeded' END`
const OPERATION_ID_SQL = `CASE json_type(details_json, '$.operationId') WHEN 'text'
  THEN details_json ->> '$.operationId' END`

/**
 * The operation log as administrators see it. The stored details also hold settings, former values and paths:
 * only five harmless members leave the database, and a target that names a file is hidden.
 */
const OPERATION_LOG_AUDIT_SQL = `
  SELECT julianday(created_at) AS instant, id AS position, id, ledger_id, user_id, username, module, action,
    target_type,
    CASE WHEN target_id GLOB '[A-Za-z]:*' OR target_id GLOB '[/\\]*' OR lower(target_id) GLOB 'file:*'
      THEN '[敏感路径已隐藏]' ELSE target_id END AS target_id,
    reason, approval_tag, created_at,
    CASE WHEN json_valid(details_json) THEN ${STATE_SQL} ELSE 'succeeded' END AS status,
    CASE WHEN json_valid(details_json) THEN ${OPERATION_ID_SQL} END AS operation_id,
    CASE WHEN json_valid(details_json) THEN json_object(
      'state', ${STATE_SQL},
      'operationId', ${OPERATION_ID_SQL},
      'rowCount', CASE json_type(details_json, '$.rowCount') WHEN 'integer' THEN details_json ->> '$.rowCount' END,
      'entryCount',
      CASE json_type(details_json, '$.entryCount') WHEN 'integer' THEN details_json ->> '$.entryCount' END,
      'period', CASE WHEN details_json ->> '$.period' GLOB '[0-9][0-9][0-9][0-9]-[0-9][0-9]'
        THEN details_json ->> '$.period' END
    ) ELSE '{"state":"succeeded","operationId":null,"rowCount":null,"entryCount":null,"period":null}'
    END AS details_json
  FROM operation_logs`

type OrderedRow = AuditLogRow & { instant: number; position: number }

/** One page of what happened, newest first: the operation log and the steps of file operations together. */
export function listAuditableOperations(db: DatabaseSync, filters: unknown = {}): AuditLogRow[] {
  validateAuditLogFilters(filters)
  const limit = filters.limit ?? DEFAULT_LIMIT
  const journal = new FileOperationJournal(db.location() ?? '')
  const journalDb = new DatabaseSync(journal.databasePath, { readOnly: true })
  try {
    // Each source gives its own page by its own index: merging two pages costs nothing, sorting all rows would.
    return [
      ...listNewest(db, OPERATION_LOG_AUDIT_SQL, filters, limit),
      ...listNewest(journalDb, FILE_OPERATION_AUDIT_SQL, filters, limit),
    ]
      .sort((a, b) => b.instant - a.instant || b.position - a.position || b.id - a.id)
      .slice(0, limit)
      .map(({ instant: _instant, position: _position, ...row }) => row)
  } finally {
    journalDb.close()
    journal.close()
  }
}

function listNewest(db: DatabaseSync, source: string, filters: AuditLogFilters, limit: number): OrderedRow[] {
  const { conditions, values } = planConditions(filters)
  const rows = db
    .prepare(
      `SELECT * FROM (${source}) WHERE ${['TRUE', ...conditions].join(' AND ')}
       ORDER BY instant DESC, position DESC LIMIT ?`,
    )
    .all(...values, limit)
  return rows as unknown as OrderedRow[]
}

const KEYWORD_TEXT = ['module', 'action', 'username', 'reason', 'approval_tag', 'target_id', 'details_json']
  .map((column) => `COALESCE(${column}, '')`)
  .join(` || ' ' || `)

function planConditions(filters: AuditLogFilters): { conditions: string[]; values: SQLInputValue[] } {
  const { startTime, endTime, cursor, keyword } = filters
  const parts: [condition: string, ...values: (SQLInputValue | undefined)[]][] = [
    // The plus keeps the order of time: an index on these would find the rows and then sort all of them.
    ['+ledger_id = ?', filters.ledgerId],
    ['+user_id = ?', filters.userId],
    ['+module = ?', filters.module || undefined],
    ['+action = ?', filters.action || undefined],
    ['status = ?', filters.status],
    ['operation_id = ?', filters.operationId || undefined],
    ['instant >= julianday(?)', startTime && toInstantText(startTime)],
    ['instant <= julianday(?)', endTime && toInstantText(endTime)],
    // Latin letters in either case; everything else, wildcards included, stands for itself.
    [`instr(lower(${KEYWORD_TEXT}), lower(?)) > 0`, keyword?.trim() || undefined],
  ]
  if (cursor) {
    const instant = toInstantText(cursor.createdAt)
    parts.push(
      ['instant <= julianday(?)', instant],
      ['(instant, position, id) < (julianday(?), ?, ?)', instant, Math.abs(cursor.id), cursor.id],
    )
  }
  const given = parts.filter(([, value]) => value !== undefined)
  return {
    conditions: given.map(([condition]) => condition),
    values: given.flatMap(([, ...values]) => values as SQLInputValue[]),
  }
}
