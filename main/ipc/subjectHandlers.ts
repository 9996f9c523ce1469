/*
 * Registers the subject requests of a window, each backed by one command. Reads have a fallback
 * message; writes answer with bare success.
 */
import {
  createSubjectCommand,
  deleteSubjectCommand,
  listSubjectsCommand,
  searchSubjectsCommand,
  updateSubjectCommand,
} from '../commands/accounts/accountCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleRead, handleWrite } from './typedInvoke.ts'

export function registerSubjectHandlers(services: IpcServices): void {
  // The window sends plain arguments, and the command wants them as named fields.
  handleRead(services, 'subject:list', (context, ledgerId) => listSubjectsCommand(context, { ledgerId }), {
    fallback: '获取科目列表失败',
  })
  handleRead(
    services,
    'subject:search',
    (context, ledgerId, keyword) => searchSubjectsCommand(context, { ledgerId, keyword }),
    { fallback: '搜索科目失败' },
  )
  // A new subject's id isn't sent back: the window has to list or search to find it.
  handleWrite(services, 'subject:create', createSubjectCommand, { reply: () => ({}) })
  handleWrite(services, 'subject:update', updateSubjectCommand, { reply: () => ({}) })
  handleWrite(
    services,
    'subject:delete',
    (context, subjectId) => deleteSubjectCommand(context, { subjectId }),
    { reply: () => ({}) },
  )
}
