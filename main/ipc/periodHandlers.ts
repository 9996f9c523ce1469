import { getPeriodStatusCommand } from '../commands/closing/periodCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead } from './typedInvoke.ts'

export function registerPeriodHandlers(services: IpcServices): void {
  handleRead(
    services,
    'period:status',
    (context, ledgerId, period) => getPeriodStatusCommand(context, { ledgerId, period }),
    { fallback: '获取期间状态失败' },
  )
}
