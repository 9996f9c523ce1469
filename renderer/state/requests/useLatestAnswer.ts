import { useRef, useState } from 'react'
import { bridge } from './bridge.ts'
import { useLatestRequest } from './latestRequest.ts'
import { useLoadWhenShown } from './useLoadWhenShown.ts'

interface Asking<Question, Answer> {
  /**
   * Another value is another question, and null is nothing to ask. Without a question the page asks once, when it
   * opens.
   */
  question?: Question | null
  ask: (question: Question) => Promise<Answer>
  /** For a page that keeps the answer itself, because it goes on to change it. */
  onAnswer?: (answer: Answer) => void
  onFailure: (error: unknown) => void
  /** After a failure the earlier answer stays. Otherwise there is none. */
  keepsAnswer?: boolean
}

interface LatestAnswer<Question, Answer> {
  /** It stays while the next one is on its way. */
  answer: Answer | null
  /** The question that was last answered, or has last failed. */
  answered: Question | null
  isLoading: boolean
  /** Puts the latest question again, also when that came after the action which calls this was begun. */
  reload: () => Promise<void>
  /** Puts a question at once, also in a hidden tab. A failure goes to the caller and leaves the answer as it is. */
  askNow: (question: Question | null) => Promise<void>
}

/**
 * What a page reads when it opens and whenever its question changes; a hidden tab waits until it is shown. An answer
 * or a failure is dropped when a later question has overtaken it, or when the page has gone.
 */
export function useLatestAnswer<Question, Answer>(
  asking: Asking<Question, Answer>,
): LatestAnswer<Question, Answer> {
  const { ask, onAnswer, onFailure, keepsAnswer } = asking
  const question = bridge.isDesktop ? (asking.question as Question | null) : null
  const [last, setLast] = useState<{ question: Question | null; answer: Answer | null } | null>(null)
  const [isAsking, setAsking] = useState(false)
  const asked = useRef<Question>(null)
  const begin = useLatestRequest()

  async function askNow(wanted: Question | null): Promise<void> {
    const counts = begin()
    asked.current = wanted
    if (wanted === null) return setLast(null)
    setAsking(true)
    try {
      const answer = await ask(wanted)
      if (!counts()) return
      setLast({ question: wanted, answer })
      onAnswer?.(answer)
    } catch (error) {
      if (counts()) throw error
    } finally {
      if (counts()) setAsking(false)
    }
  }

  function load(wanted: Question | null): Promise<void> {
    return askNow(wanted).catch((error: unknown) => {
      setLast((earlier) => ({ question: wanted, answer: keepsAnswer && earlier ? earlier.answer : null }))
      onFailure(error)
    })
  }

  useLoadWhenShown(question, () => load(question))

  return {
    answer: last?.answer ?? null,
    answered: last?.question ?? null,
    isLoading: question !== null && (isAsking || !last || last.question !== question),
    reload: () => load(asked.current),
    askNow,
  }
}
