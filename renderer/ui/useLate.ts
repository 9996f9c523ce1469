import { useEffect, useState } from 'react'

const BUSY_SHOWS_AFTER_MS = 150

/** Turns true only when the given state has lasted a moment: quick work leaves no flicker. */
export function useLate(active: boolean, waitMs = BUSY_SHOWS_AFTER_MS): boolean {
  const [late, setLate] = useState(false)
  useEffect(() => {
    if (!active) return
    const timer = setTimeout(() => setLate(true), waitMs)
    return () => {
      clearTimeout(timer)
      setLate(false)
    }
  }, [active, waitMs])
  return active && late
}
