import { useEffect, useEffectEvent } from 'react'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import type { Message } from '../../ui/index.ts'

/** Writes a screen's message line. */
export type Tell = (message: Message | null) => void

export interface ActionTexts {
  /** In an ordinary browser, where nothing can be sent. */
  withoutDesktop: string
  /** For a failure that has no words of its own. */
  failed: string
}

/** Clears the line, and tells there how the action ended: by the text that it answers, or by what it throws. */
export async function tellOutcome(
  tell: Tell,
  texts: ActionTexts,
  action: () => Promise<string | undefined>,
): Promise<void> {
  if (!bridge.isDesktop) return tell({ tone: 'bad', text: texts.withoutDesktop })
  tell(null)
  try {
    const text = await action()
    if (text) tell({ tone: 'good', text })
  } catch (failure) {
    const isCancelled = (failure as { cancelled?: boolean } | null)?.cancelled
    if (!isCancelled) tell({ tone: 'bad', text: failureText(failure, texts.failed) })
  }
}

/** The reply of a request that succeeded. Any other is thrown, for `tellOutcome`. */
export async function succeeded<Reply extends { success: boolean }>(
  request: Promise<Reply>,
): Promise<Extract<Reply, { success: true }>> {
  const reply = await request
  if (!reply.success) throw reply
  return reply as Extract<Reply, { success: true }>
}

/** Reads once, when the screen opens. An answer that finds the screen closed is dropped. */
export function useOpeningRead<Value>(
  read: () => Promise<Value>,
  take: (value: Value) => void,
  { tell, failed }: { tell: Tell; failed: string },
): void {
  const start = useEffectEvent((isOpen: () => boolean) => {
    read().then(
      (value) => isOpen() && take(value),
      (failure) => isOpen() && tell({ tone: 'bad', text: failureText(failure, failed) }),
    )
  })
  useEffect(() => {
    let isOpen = true
    if (bridge.isDesktop) start(() => isOpen)
    return () => {
      isOpen = false
    }
  }, [])
}
