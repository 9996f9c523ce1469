import { AUDIT_LOG_STATES } from '../../../shared/contracts/auditLog.ts'
import { joinAuditText } from './auditText.ts'

const HIDDEN_TARGET = '[敏感路径已隐藏]'
const EMPTY_DETAILS =
  '{"state":"succeeded","operationId":null,"rowCount":null,"entryCount":null,"period":null}'

/** The state that the writer noted; an operation that noted none has succeeded. */
const STATE_SQL = `CASE details_json ->> '$.state'
  ${AUDIT_LOG_STATES.map((state) => `WHEN '${state}' THEN '${state}'`).join(' ')} ELSE 'succeeded' END`
const OPERATION_ID_SQL = `CASE json_type(details_json, '$.operationId') WHEN 'text'
  THEN details_json ->> '$.operationId' END`

/**
 * The operation log as administrators see it. The stored details also hold settings, former values and paths:
 * only five harmless members leave the database, and a target that names a file is hidden.
 */
const AUDIT_SQL = `
  SELECT julianday(created_at) AS instant, id AS position, id, ledger_id, user_id, username, module, action,
    target_type,
    CASE WHEN target_id GLOB '[A-Za-z]:*' OR target_id GLOB '[/\\]*' OR lower(target_id) GLOB 'file:*'
      THEN '${HIDDEN_TARGET}' ELSE target_id END AS target_id,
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
    ) ELSE '${EMPTY_DETAILS}'
    END AS details_json
  FROM operation_logs`

/** The rows of the operation log for the audit view, narrowed ahead when a keyword allows it. */
export function operationLogAuditSql(keyword: string | undefined): string {
  return keyword && isStoredWord(keyword)
    ? `${AUDIT_SQL} WHERE instr(${joinAuditText()}, lower(:keyword)) > 0`
    : AUDIT_SQL
}

/**
 * A plain word that the view itself never writes must stand in a stored column. Looking there first spares
 * reading the details of every row for a word that occurs nowhere.
 */
function isStoredWord(keyword: string): boolean {
  const ownWords = `${HIDDEN_TARGET}${EMPTY_DETAILS}`.toLowerCase()
  return /^[\p{L}\p{N}]+$/u.test(keyword) && !ownWords.includes(keyword.toLowerCase())
}
