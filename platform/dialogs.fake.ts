import type { Dialogs } from './dialogs.ts'

type DialogKind = keyof Dialogs

/** One dialog that was shown: its kind and the arguments it was asked with. */
export type AskedDialog = {
  [Kind in DialogKind]: { kind: Kind; args: Parameters<Dialogs[Kind]> }
}[DialogKind]

/** Answers still to be given, the next one first. A promise keeps its dialog open until it settles. */
export type DialogAnswers = {
  [Kind in Exclude<DialogKind, 'showError'>]: (
    | Awaited<ReturnType<Dialogs[Kind]>>
    | ReturnType<Dialogs[Kind]>
  )[]
}

export interface FakeDialogs extends Dialogs {
  readonly answers: DialogAnswers
  /** Every dialog so far, the oldest first. */
  readonly asked: AskedDialog[]
}

/**
 * Dialogs that a test answers ahead: `createFakeDialogs({ saveFile: ['/tmp/book.xlsx'] })`, or later
 * `dialogs.answers.saveFile.push(null)`. A question without an answer rejects; an error box needs none.
 */
export function createFakeDialogs(prepared: Partial<DialogAnswers> = {}): FakeDialogs {
  const asked: AskedDialog[] = []
  const answers: DialogAnswers = {
    showMessage: [...(prepared.showMessage ?? [])],
    openFile: [...(prepared.openFile ?? [])],
    chooseFolder: [...(prepared.chooseFolder ?? [])],
    saveFile: [...(prepared.saveFile ?? [])],
    askNewPassword: [...(prepared.askNewPassword ?? [])],
  }

  async function answerNext<Answer>(
    dialog: AskedDialog,
    queue: (Answer | Promise<Answer>)[],
  ): Promise<Answer> {
    asked.push(dialog)
    if (queue.length === 0) throw new Error(`No answer was prepared for the dialog ${dialog.kind}`)
    return queue.shift() as Answer | Promise<Answer>
  }

  return {
    answers,
    asked,
    showError: async (...args) => {
      asked.push({ kind: 'showError', args })
    },
    showMessage: (...args) => answerNext({ kind: 'showMessage', args }, answers.showMessage),
    openFile: (...args) => answerNext({ kind: 'openFile', args }, answers.openFile),
    chooseFolder: (...args) => answerNext({ kind: 'chooseFolder', args }, answers.chooseFolder),
    saveFile: (...args) => answerNext({ kind: 'saveFile', args }, answers.saveFile),
    askNewPassword: (...args) => answerNext({ kind: 'askNewPassword', args }, answers.askNewPassword),
  }
}
