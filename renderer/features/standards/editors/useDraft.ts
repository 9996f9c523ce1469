import { useCallback, useState } from 'react'

/** What is edited: made anew as soon as one of its sources has been read again, and else kept. */
export function useDraft<Draft>(
  sources: readonly unknown[],
  build: () => Draft,
): [Draft, (change: (draft: Draft) => Draft) => void] {
  const [stored, setStored] = useState(() => ({ sources, draft: build() }))
  const isOutdated = sources.some((source, index) => source !== stored.sources[index])
  const current = isOutdated ? { sources, draft: build() } : stored
  if (isOutdated) setStored(current)
  const change = useCallback(
    (next: (draft: Draft) => Draft) => setStored((last) => ({ ...last, draft: next(last.draft) })),
    [],
  )
  return [current.draft, change]
}
