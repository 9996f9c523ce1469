import { useRef } from 'react'

/** A button that restores a default is switched off by its own success: its neighbour takes the focus. */
export function useFocusHandover() {
  const from = useRef<HTMLButtonElement>(null)
  const to = useRef<HTMLButtonElement>(null)
  function handOver(): void {
    if (document.activeElement === from.current) to.current?.focus()
  }
  return { from, to, handOver }
}
