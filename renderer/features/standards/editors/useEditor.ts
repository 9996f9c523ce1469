import { useState } from 'react'
import type { LegacyIpcResult } from '../../../../shared/contracts/reply.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import type { Message } from '../../../ui/index.ts'

export type EditorAction = 'download' | 'import' | 'save' | 'clear' | 'delete'

export interface Editor {
  isOpen: boolean
  busyAction: EditorAction | null
  message: Message | null
  open: () => void
  close: () => void
  /** What a dialog asks for: while an action runs it stays open. */
  changeOpen: (isOpen: boolean) => void
  refuse: (text: string) => void
  /** Carries out one action and tells how it went. `work` answers what to say, or null when the user has left it. */
  run: (action: EditorAction, failure: string, work: () => Promise<string | null>) => Promise<void>
}

/** A template dialog as its page sees it: one action at a time, one message about the last of them. */
export function useEditor(): Editor {
  const [isOpen, setOpen] = useState(false)
  const { running: busyAction, run } = useSingleAction<EditorAction>()
  const [message, setMessage] = useState<Message | null>(null)

  function change(isWanted: boolean) {
    setOpen(isWanted)
    setMessage(null)
  }

  const refuse = (text: string) => setMessage({ tone: 'bad', text })

  return {
    isOpen,
    busyAction,
    message,
    open: () => change(true),
    close: () => change(false),
    changeOpen(isWanted) {
      if (!busyAction) change(isWanted)
    },
    refuse,
    run: (action, failure, work) =>
      run(action, async () => {
        setMessage(null)
        try {
          const text = await work()
          if (text) setMessage({ tone: 'good', text })
        } catch (error) {
          refuse(failureText(error, failure))
        }
      }),
  }
}

/** What a reply brings, or null when the user has closed the file dialog. A refusal is thrown. */
export function readReply<Data>(reply: LegacyIpcResult<Data>): Data | null {
  if (reply.success) return reply
  if (reply.cancelled) return null
  throw reply
}
