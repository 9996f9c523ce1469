/**
 * Every step that an operation on files went through, as rows of the audit view. They come from the journal
 * beside the books, which survives a replacement of the books; neither its plans nor its paths leave it.
 */
export const FILE_OPERATION_AUDIT_SQL = `
  SELECT julianday(events.created_at) AS instant, events.id AS position, -events.id AS id,
    operations.ledger_id, operations.actor_id AS user_id, operations.username,
    'file_operation' AS module, operations.kind AS action,
    'file_operation' AS target_type, events.operation_id AS target_id,
    NULL AS reason, NULL AS approval_tag, events.created_at, events.state AS status, events.operation_id,
    json_object(
      'operationId', events.operation_id, 'state', events.state, 'errorCode', events.error_code,
      'compensation', events.compensation, 'currentCompletedSteps', json(operations.steps_json)
    ) AS details_json
  FROM events CROSS JOIN operations ON operations.operation_id = events.operation_id`
