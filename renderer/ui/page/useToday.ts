import { useEffect, useState } from 'react'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { localDate } from '../fields/calendarText.ts'

/**
 * Today as the page last came to the front, with its tab or with the window: nobody closes the books overnight. It is
 * another object only on another day.
 */
export function useToday(): Date {
  const isShown = useIsTabShown()
  const [today, setToday] = useState(() => new Date())
  useEffect(() => {
    if (!isShown) return
    const look = () => setToday((last) => (localDate(last) === localDate() ? last : new Date()))
    look()
    // After a night the screen may come on again without the window losing the focus.
    window.addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      window.removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [isShown])
  return today
}
