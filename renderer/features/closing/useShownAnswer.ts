import { useRef, useState } from 'react'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { useLoadWhenShown } from '../../state/requests/useLoadWhenShown.ts'

interface Asking<Question, Answer> {
  /** Another object is another question; null while there is nothing to ask. */
  question: Question | null
  ask: (question: Question) => Promise<Answer>
  onFailure: (error: unknown) => void
}

/** What a page shows: the answer to its latest question, or null when that has failed. */
export function useShownAnswer<Question, Answer>({ question, ask, onFailure }: Asking<Question, Answer>) {
  const [last, setLast] = useState<{ question: Question; answer: Answer | null } | null>(null)
  const [isAsking, setAsking] = useState(false)
  const asked = useRef<Question>(null)
  const begin = useLatestRequest()

  async function load(wanted: Question | null): Promise<void> {
    if (wanted === null) return
    const counts = begin()
    asked.current = wanted
    setAsking(true)
    const answer = await ask(wanted).catch((error: unknown) => {
      if (counts()) onFailure(error)
      return null
    })
    if (!counts()) return
    setLast({ question: wanted, answer })
    setAsking(false)
  }

  useLoadWhenShown(question, () => load(question))

  return {
    answer: last?.answer ?? null,
    isLoading: question !== null && (isAsking || last?.question !== question),
    /** Puts the latest question again, also when that came after the action which calls this was begun. */
    reload: () => load(asked.current),
  }
}
