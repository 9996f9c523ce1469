/*
 * Connects the cash-flow channels to the account commands. Items and mappings are read by ledger,
 * and mappings can be created, changed and deleted. A ledger or mapping id sent alone is wrapped
 * into the object that the command expects.
 */
import {
  createCashFlowMappingCommand,
  deleteCashFlowMappingCommand,
  listCashFlowItemsCommand,
  listCashFlowMappingsCommand,
  updateCashFlowMappingCommand,
} from '../commands/accounts/cashFlowCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerCashFlowHandlers(services: IpcServices): void {
  handleRead(
    services,
    'cashFlow:items',
    (context, ledgerId) => listCashFlowItemsCommand(context, { ledgerId }),
    { fallback: '获取现金流量项目失败' },
  )
  handleRead(
    services,
    'cashFlow:mappings',
    (context, ledgerId) => listCashFlowMappingsCommand(context, { ledgerId }),
    { fallback: '获取现金流匹配规则失败' },
  )
  handleWrite(services, 'cashFlow:createMapping', createCashFlowMappingCommand, {
    // The command calls the new key mappingId, but the page reads it as id and uses that for later
    // updates and deletions.
    reply: ({ mappingId }) => ({ id: mappingId }),
  })
  handleWrite(services, 'cashFlow:updateMapping', updateCashFlowMappingCommand, { reply: () => ({}) })
  handleWrite(
    services,
    'cashFlow:deleteMapping',
    (context, id) => deleteCashFlowMappingCommand(context, { id }),
    { reply: () => ({}) },
  )
}
