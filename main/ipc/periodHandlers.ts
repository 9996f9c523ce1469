/*
 * Passes the requests to read, close and reopen an accounting period on to the period commands.
 */
import {
  closePeriodCommand,
  getPeriodStatusCommand,
  reopenPeriodCommand,
} from '../commands/closing/periodCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerPeriodHandlers(services: IpcServices): void {
  handleRead(
    services,
    'period:status',
    (context, ledgerId, period) => getPeriodStatusCommand(context, { ledgerId, period }),
    { fallback: '获取期间状态失败' },
  )
  // Closing hands the command's data back unchanged, whereas reopening keeps its data out of the
  // reply.
  handleWrite(services, 'period:close', closePeriodCommand, { reply: (closed) => closed })
  handleWrite(services, 'period:reopen', reopenPeriodCommand, { reply: () => ({}) })
}
