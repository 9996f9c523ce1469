import type { AuditLogState } from '../../../shared/contracts/auditLog.ts'
import type { AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import { isRecord } from '../../../shared/isRecord.ts'

export const STATE_LABELS: Record<AuditLogState, string> = {
  succeeded: '成功',
  failed: '失败',
  planned: '已计划',
  running: '执行中',
  recovery_required: '需要恢复',
}

const COMPENSATION_LABELS: Record<string, string | undefined> = {
  not_needed: '无需补偿',
  pending: '待补偿',
  completed: '补偿完成',
  failed: '补偿失败',
}

/** Steps of file operations are numbered apart from the log, below zero. */
export function describeId(id: number): string {
  return `${id > 0 ? '业务' : '文件事件'} #${Math.abs(id)}`
}

/** A batch names every voucher that it changed: thousands of ids would fill pages, and hold up the screen. */
const SHOWN_TARGET_LENGTH = 200

export function describeTarget({ target_type: type, target_id: id }: AuditLogRow): string {
  const target = (type ?? '—') + (id ? `：${id}` : '')
  return target.length > SHOWN_TARGET_LENGTH ? `${target.slice(0, SHOWN_TARGET_LENGTH)}…` : target
}

/** What the details of a row say about the work done. */
export function detailsSummary(detailsJson: string): string {
  const { period, rowCount, entryCount, errorCode, compensation, currentCompletedSteps } =
    readDetails(detailsJson)
  const parts = [
    period && `期间：${period}`,
    typeof rowCount === 'number' && `记录：${rowCount} 条`,
    typeof entryCount === 'number' && `分录：${entryCount} 条`,
    errorCode && `错误：${errorCode}`,
    compensation && (COMPENSATION_LABELS[String(compensation)] ?? compensation),
    Array.isArray(currentCompletedSteps) &&
      currentCompletedSteps.length > 0 &&
      `当前已完成步骤：${currentCompletedSteps.join('、')}`,
  ]
  return parts.filter(Boolean).join('；') || '—'
}

function readDetails(text: string): Record<string, unknown> {
  try {
    const details: unknown = JSON.parse(text)
    return isRecord(details) ? details : {}
  } catch {
    return {}
  }
}
