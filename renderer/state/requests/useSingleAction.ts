import { useRef, useState } from 'react'

export interface SingleAction<Name> {
  /** The action under way, for the button that shows it. */
  running: Name | null
  /** Does nothing, and answers undefined, while another is under way: its questions and dialogs belong inside it. */
  run<Result>(name: Name, action: () => Promise<Result>): Promise<Result | undefined>
}

/** One action of a screen at a time. It knows at once, before the screen is drawn again, that one has begun. */
export function useSingleAction<Name = string>(): SingleAction<Name> {
  const [running, setRunning] = useState<Name | null>(null)
  const isRunning = useRef(false)

  async function run<Result>(name: Name, action: () => Promise<Result>): Promise<Result | undefined> {
    if (isRunning.current) return undefined
    isRunning.current = true
    setRunning(name)
    try {
      return await action()
    } finally {
      isRunning.current = false
      setRunning(null)
    }
  }

  return { running, run }
}
