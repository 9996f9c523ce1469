/*
 * Connects the channels for carrying profit and loss forward to the period commands. Rules and
 * preview are reads, while saving rules and executing are writes that change the books.
 */
import {
  executeCarryForwardCommand,
  listCarryForwardRulesCommand,
  previewCarryForwardCommand,
  saveCarryForwardRulesCommand,
} from '../commands/closing/periodCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerPLCarryForwardHandlers(services: IpcServices): void {
  handleRead(
    services,
    'carryForward:rules',
    (context, ledgerId) => listCarryForwardRulesCommand(context, { ledgerId }),
    { fallback: '获取损益结转规则失败' },
  )
  // The identity reply hands the command's data to the page, and execute below does the same with
  // its voucher.
  handleWrite(services, 'carryForward:saveRules', saveCarryForwardRulesCommand, { reply: (saved) => saved })
  handleRead(services, 'carryForward:preview', previewCarryForwardCommand, { fallback: '预览损益结转失败' })
  handleWrite(services, 'carryForward:execute', executeCarryForwardCommand, { reply: (voucher) => voucher })
}
