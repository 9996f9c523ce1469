import { useRef } from 'react'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { isStillAt, useIsPageThere, type WorkingPlace } from '../../ui/index.ts'

/**
 * Whether the user still sits before this page and at that place, once the books have been read for a question. Whoever
 * has gone on meanwhile would answer it with an Enter that was meant for another page.
 */
export function useIsStillHere(): (place: WorkingPlace) => boolean {
  const isPageThere = useIsPageThere()
  const isTabShown = useRef(true)
  isTabShown.current = useIsTabShown()
  return (place) => isPageThere() && isTabShown.current && isStillAt(place)
}
