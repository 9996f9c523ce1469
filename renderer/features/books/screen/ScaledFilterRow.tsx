import { type ReactNode, useEffect, useRef, useState } from 'react'

/** Controls on one line that never wraps: where it is too wide, it is drawn smaller. */
export function ScaledFilterRow({ children }: { children: ReactNode }) {
  const row = useRef<HTMLDivElement>(null)
  const line = useRef<HTMLDivElement>(null)
  const [scaled, setScaled] = useState<{ scale: number; height: number } | null>(null)

  useEffect(() => {
    const [outer, inner] = [row.current, line.current]
    if (!outer || !inner) return
    let frame = 0
    function measure(available: number, natural: HTMLElement) {
      // A hidden tab has no sizes; what was measured before is still right when it comes back.
      if (available === 0) return
      const scale = available / natural.scrollWidth
      const height = Math.ceil(natural.scrollHeight * scale)
      setScaled((before) => {
        if (scale >= 1) return null
        return before?.height === height && Math.abs(before.scale - scale) < 0.001
          ? before
          : { scale, height }
      })
    }
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => measure(outer.clientWidth, inner))
    })
    observer.observe(outer)
    observer.observe(inner)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [])

  return (
    // The padding keeps the ring of the focus inside what is clipped.
    <div ref={row} className="-mx-1 overflow-clip" style={{ height: scaled?.height }}>
      <div
        ref={line}
        className="flex w-max origin-top-left items-center gap-2 p-1 whitespace-nowrap *:not-[button]:mr-1"
        style={{ scale: scaled?.scale }}
      >
        {children}
      </div>
    </div>
  )
}
