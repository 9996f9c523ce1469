const SEARCHED_COLUMNS = [
  'module',
  'action',
  'username',
  'reason',
  'approval_tag',
  'target_id',
  'details_json',
]

/** The text of an audit row in which a keyword is looked for, its Latin letters in lower case. */
export function joinAuditText(): string {
  return `lower(${SEARCHED_COLUMNS.map((column) => `COALESCE(${column}, '')`).join(` || ' ' || `)})`
}
