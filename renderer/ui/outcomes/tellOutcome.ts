import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { isCancelled } from '../../state/requests/replies.ts'
import type { Message } from '../page/messages.tsx'

/** Writes a screen's message line, or clears it. */
export type Tell = (message: Message | null) => void

export interface ActionTexts {
  /** Told of a failure that has no words of its own. */
  failed: string
  /** Told in an ordinary browser, where the action is not even begun. */
  withoutDesktop?: string
}

/**
 * Clears the line, and tells there how the action ended: by the message that it answers, or by what it throws. A
 * dialog that the user has closed leaves the line empty.
 */
export async function tellOutcome(
  tell: Tell,
  { failed, withoutDesktop }: ActionTexts,
  action: () => Promise<Message | null>,
): Promise<void> {
  if (withoutDesktop && !bridge.isDesktop) return tell(bad(withoutDesktop))
  tell(null)
  try {
    const message = await action()
    if (message) tell(message)
  } catch (failure) {
    if (!isCancelled(failure)) tell(failureMessage(failure, failed))
  }
}

export function good(text: string): Message {
  return { tone: 'good', text }
}

export function bad(text: string): Message {
  return { tone: 'bad', text }
}

/** What an error or a refusing reply says for itself; else the given text. */
export function failureMessage(failure: unknown, fallback: string): Message {
  return bad(failureText(failure, fallback))
}
