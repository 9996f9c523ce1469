import { useState } from 'react'
import { useSingleAction } from '../../../state/requests/useSingleAction.ts'
import { bad, good, type Message, tellOutcome } from '../../../ui/index.ts'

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
  /** Carries out one action and tells how it went. `work` answers what to say, or null for nothing. */
  run: (action: EditorAction, failed: string, work: () => Promise<string | null>) => Promise<void>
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

  const refuse = (text: string) => setMessage(bad(text))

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
    run: (action, failed, work) =>
      run(action, () =>
        tellOutcome(setMessage, { failed }, async () => {
          const text = await work()
          return text ? good(text) : null
        }),
      ),
  }
}
