/** The result states of audited operations, in the order in which the audit screen offers them. */
export const AUDIT_LOG_STATES = ['succeeded', 'failed', 'planned', 'running', 'recovery_required'] as const

export type AuditLogState = (typeof AUDIT_LOG_STATES)[number]
