import type { AuditLogState } from '../../../shared/contracts/auditLog.ts'
import type { AuditLogFilters } from '../../../shared/contracts/requests/auditLog.ts'

/** The filters as they are typed. */
export interface AuditLogForm {
  ledgerId: string
  userId: string
  module: string
  action: string
  operationId: string
  keyword: string
  status: AuditLogState | ''
  /** "YYYY-MM-DDTHH:MM" where the user sits, as it is typed. */
  startTime: string
  endTime: string
}

export const EMPTY_FORM: AuditLogForm = {
  ledgerId: '',
  userId: '',
  module: '',
  action: '',
  operationId: '',
  keyword: '',
  status: '',
  startTime: '',
  endTime: '',
}

/**
 * The filters of a query; throws what is wrong with them. There is always an end: what is written later would move the
 * pages under the reader.
 */
export function readFilters(form: AuditLogForm, now: Date): AuditLogFilters {
  const endTime = form.endTime ? readLocalTime(form.endTime) : now
  const startTime = form.startTime ? readLocalTime(form.startTime) : undefined
  if (startTime && startTime > endTime) throw new Error('开始时间不能晚于结束时间')
  return {
    endTime: endTime.toISOString(),
    startTime: startTime?.toISOString(),
    ledgerId: form.ledgerId ? readId(form.ledgerId) : undefined,
    userId: form.userId ? readId(form.userId) : undefined,
    module: form.module.trim() || undefined,
    action: form.action.trim() || undefined,
    operationId: form.operationId.trim() || undefined,
    keyword: form.keyword.trim() || undefined,
    status: form.status || undefined,
  }
}

/** The time of day may be typed 9:30 or 0930, with a Chinese colon too. */
function readLocalTime(typed: string): Date {
  const [, date, hour = '', minute] = /^(.*)T\s*(\d{1,2})\s*[:：]?\s*(\d{2})\s*$/.exec(typed) ?? []
  const time = new Date(`${date}T${hour.padStart(2, '0')}:${minute}`)
  if (Number.isNaN(time.getTime())) throw new Error('筛选时间无效')
  return time
}

function readId(text: string): number {
  const id = Number(text)
  if (!Number.isSafeInteger(id) || id < 1) throw new Error('账套和操作人 ID 必须是正整数')
  return id
}
