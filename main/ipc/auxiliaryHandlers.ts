/*
 * Connects the auxiliary item channels to the account commands. Reads go through handleRead and
 * share one failure text, writes go through handleWrite, and positional arguments are packed into
 * the single object that the commands take.
 */
import {
  createAuxiliaryItemCommand,
  deleteAuxiliaryItemCommand,
  listAuxiliaryItemsCommand,
  updateAuxiliaryItemCommand,
} from '../commands/accounts/accountCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerAuxiliaryHandlers(services: IpcServices): void {
  const fallback = '获取辅助项失败'
  handleRead(
    services,
    'auxiliary:list',
    (context, ledgerId) => listAuxiliaryItemsCommand(context, { ledgerId }),
    { fallback },
  )
  // Runs the same command as the plain list; the category in the payload is what narrows the
  // result.
  handleRead(
    services,
    'auxiliary:listByCategory',
    (context, ledgerId, category) => listAuxiliaryItemsCommand(context, { ledgerId, category }),
    { fallback },
  )
  // An empty reply leaves the page with just the success flag, so it has to list again to learn
  // the new item's id.
  handleWrite(services, 'auxiliary:create', createAuxiliaryItemCommand, { reply: () => ({}) })
  handleWrite(services, 'auxiliary:update', updateAuxiliaryItemCommand, { reply: () => ({}) })
  handleWrite(services, 'auxiliary:delete', (context, id) => deleteAuxiliaryItemCommand(context, { id }), {
    reply: () => ({}),
  })
}
