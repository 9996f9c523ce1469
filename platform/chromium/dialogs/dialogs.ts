/*
 * Turns the application's dialog calls into HTML pages and reads one result back from each. The
 * calls go through ask, which opens a panel, takes its messages until one ends the dialog, and
 * closes the panel before returning. File dialogs add a look-up, so the page's questions about
 * folders are answered here while the dialog stays open. Results are checked on the way out,
 * because a page's answer arrives as unknown.
 */
import type { Application } from '../../application.ts'
import type { Dialogs, MessageBoxOptions } from '../../dialogs.ts'
import type { AppWindow } from '../../windows.ts'
import type { Engine, Panel } from '../engine.ts'
import { buildDialogHtml, type DialogJob } from './dialogHtml.ts'
import { createFileChooser, type FileChooserOptions } from './fileChooser.ts'
import type { FileQuestion, FileReply } from './fileQuestions.ts'

/** What a dialog's page sends: the end of the dialog, or something to look up. */
type PageQuestion = { kind: 'answer'; value: unknown } | { kind: 'cancel' } | FileQuestion

type LookUp = (question: FileQuestion) => Promise<FileReply>

const WINDOW_SIZES = {
  message: { width: 520, height: 260 },
  password: { width: 480, height: 332 },
  files: { width: 800, height: 600 },
}

export function createDialogs(engine: Engine, application: Pick<Application, 'getPath'>): Dialogs {
  /** Answers what ended the dialog; undefined when it was closed without an answer. */
  async function ask(owner: AppWindow | null, dialog: DialogJob, lookUp?: LookUp): Promise<unknown> {
    // Several events may try to end the dialog: an answer, a cancel, a chosen file or the closing
    // of the panel. The first one settles this promise and later ones change nothing, so the close
    // below can't overwrite an answer.
    const end = Promise.withResolvers<unknown>()
    async function onMessage(message: unknown, panel: Panel): Promise<void> {
      const { id, question } = message as { id: number; question: PageQuestion }
      if (question.kind === 'cancel') return end.resolve(undefined)
      if (question.kind === 'answer') return end.resolve(question.value)
      // A chosen path ends the dialog without a reply to the page. Other replies go back under the
      // question's id, and the dialog stays open.
      const reply = await lookUp?.(question)
      if (reply?.kind === 'chosen') end.resolve(reply.path)
      else panel.send({ id, reply })
    }
    const panel = await openPanel(owner, dialog, onMessage)
    panel.onceClosed(() => end.resolve(undefined))
    const answer = await end.promise
    await panel.close()
    return answer
  }

  async function openPanel(
    owner: AppWindow | null,
    dialog: DialogJob,
    onMessage: (message: unknown, panel: Panel) => void,
  ): Promise<Panel> {
    if (owner && !owner.isClosed()) {
      try {
        // The await keeps a rejection inside this try; without it the fallback below would not
        // run.
        return await engine.coverWindow(owner, { html: buildDialogHtml(dialog, 'over'), onMessage })
      } catch {
        // The window has just closed, or its page hangs: the dialog stands free.
      }
    }
    const html = buildDialogHtml(dialog, 'alone')
    return engine.openPanelWindow({ html, onMessage, ...WINDOW_SIZES[dialog.kind] })
  }

  async function showMessage(owner: AppWindow | null, options: MessageBoxOptions): Promise<number> {
    // The defaults follow the spread so that an explicit undefined is replaced too.
    const job = { ...options, defaultId: options.defaultId ?? 0, cancelId: options.cancelId ?? 0 }
    const answer = await ask(owner, { kind: 'message', job })
    // The answer must be the index of a button: with two buttons 1 is returned as it is, while 2,
    // or undefined from a closed window, becomes cancelId.
    return typeof answer === 'number' && answer in job.buttons ? answer : job.cancelId
  }

  async function chooseFile(
    owner: AppWindow | null,
    options: Omit<FileChooserOptions, 'documentsPath'>,
  ): Promise<string | null> {
    const chooser = await createFileChooser({ ...options, documentsPath: application.getPath('documents') })
    const path = await ask(owner, { kind: 'files', job: chooser.job }, chooser.answer)
    return typeof path === 'string' ? path : null
  }

  return {
    showMessage,
    async showError(title, message) {
      try {
        await showMessage(null, { type: 'error', title, message, buttons: ['确定'] })
      } catch {
        // When the dialog can't be shown, the text still goes to stderr.
        process.stderr.write(`${title}\n${message}\n`)
      }
    },
    openFile: (owner, { title = '打开文件', defaultPath, filters }) =>
      chooseFile(owner, { mode: 'open', title, defaultPath, filters, canCreateFolder: false }),
    chooseFolder: (owner, { title = '选择文件夹', defaultPath, canCreateFolder = false }) =>
      chooseFile(owner, { mode: 'folder', title, defaultPath, canCreateFolder }),
    saveFile: (owner, { title = '保存文件', ...options }) =>
      chooseFile(owner, { mode: 'save', title, ...options, canCreateFolder: true }),
    async askNewPassword(options) {
      const password = await ask(null, { kind: 'password', job: options })
      return typeof password === 'string' && password !== '' ? password : null
    },
  }
}
