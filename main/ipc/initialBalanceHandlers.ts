/*
 * Connects the opening balance channels to their commands. Listing takes ledger and period as
 * separate arguments and joins them; saving passes the request on and answers with success alone.
 */
import {
  listInitialBalancesCommand,
  saveInitialBalancesCommand,
} from '../commands/accounts/initialBalanceCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerInitialBalanceHandlers(services: IpcServices): void {
  handleRead(
    services,
    'initialBalance:list',
    (context, ledgerId, period) => listInitialBalancesCommand(context, { ledgerId, period }),
    { fallback: '获取期初余额失败' },
  )
  handleWrite(services, 'initialBalance:save', saveInitialBalancesCommand, { reply: () => ({}) })
}
