/*
 * Lets a window list the audit log and export it to a CSV file. When the page asks for a path to
 * be chosen, the export checks for an administrator, opens the dialog, compares the session with
 * the one checked before, and only then runs the command. The command context dates from before
 * the dialog, which is why that comparison is needed.
 */
import { isDeepStrictEqual } from 'node:util'
import type { RequestEvent } from '../../platform/messages.ts'
import type { AuditLogExportReply } from '../../shared/contracts/requests/auditLog.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import { requireCommandAdmin } from '../commands/framework/authz.ts'
import { withCommandResult } from '../commands/framework/result.ts'
import { exportAuditLogsCommand, listAuditLogsCommand } from '../commands/logs/auditLogCommands.ts'
import { SESSION_DENIED_MESSAGE } from '../security/sessionAuthority.ts'
import type { SessionIdentity } from '../security/sessionIdentity.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, isCommandSuccess, toErrorReply } from './replies.ts'
import { handleInvoke, handleRead } from './typedInvoke.ts'
import { createCommandContextFromEvent, getSessionByEvent } from './windowSessions.ts'

export function registerAuditLogHandlers(services: IpcServices): void {
  // A page may leave the filters out: null and undefined both become an empty filter.
  handleRead(services, 'auditLog:list', (context, filters) => listAuditLogsCommand(context, filters ?? {}), {
    fallback: '获取操作日志失败',
  })

  handleInvoke(services, 'auditLog:export', (event, request) => exportAuditLogs(services, event, request))
}

async function exportAuditLogs(
  services: IpcServices,
  event: RequestEvent,
  request: unknown,
): Promise<AuditLogExportReply> {
  const context = createCommandContextFromEvent(services, event)
  // `choosePath` steers this handler alone and is taken out of what the command receives.
  const { choosePath, ...payload } = fieldsOf(request)
  if (choosePath === true) {
    // Run through `withCommandResult`, a refusal becomes a reply instead of a thrown error, and a
    // success supplies the session to compare later.
    const check = await withCommandResult(context, () => requireCommandAdmin(context.actor))
    if (!isCommandSuccess(check)) return toErrorReply(check, '无权限导出操作日志')
    const filePath = await services.dialogs.saveFile(event.window, {
      title: '导出当前页操作日志',
      defaultPath: '操作日志.csv',
      filters: [{ name: 'CSV 文件', extensions: ['csv'] }],
      mustBeNew: true,
    })
    if (!filePath) return CANCELLED
    // Somebody else may have signed in while the dialog was open.
    if (!isStillSignedIn(services, event, check.data.session)) {
      return { success: false, error: SESSION_DENIED_MESSAGE, errorCode: 'UNAUTHORIZED' }
    }
    // The chosen path replaces a `filePath` that the request itself may have carried.
    payload.filePath = filePath
  }
  const result = await exportAuditLogsCommand(context, payload)
  if (isCommandSuccess(result)) return { success: true, ...result.data }
  const { code, details } = result.error ?? {}
  return { ...toErrorReply(result, '导出操作日志失败'), errorCode: code, details }
}

function isStillSignedIn(services: IpcServices, event: RequestEvent, session: SessionIdentity): boolean {
  try {
    // Compares by content, so an equal session in another object still counts. With nobody signed
    // in the left side is undefined and the answer is false.
    return isDeepStrictEqual(getSessionByEvent(services, event)?.session, session)
  } catch {
    // A session that can no longer be looked up counts as signed out, so the caller answers with a
    // refusal instead of failing.
    return false
  }
}
