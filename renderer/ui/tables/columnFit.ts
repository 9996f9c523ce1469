import { type RefObject, useLayoutEffect, useState } from 'react'

/** In pixels, or as a share of what the pixels leave. Columns without a width share what is left. */
export type ColumnWidth = number | `${number}%` | undefined

interface Density {
  fontPx: number
  paddingPx: number
  narrowestFreePx: number
}

const PLAIN: Density = { fontPx: 14, paddingPx: 20, narrowestFreePx: 120 }
const COMPACT: Density = { fontPx: 12, paddingPx: 12, narrowestFreePx: 80 }

export const COMPACT_CLASSES = 'text-note! [&_td]:px-1.5 [&_th]:px-1.5'

/** Small type is read more easily than a table whose last columns lie out of sight. */
export function fitColumns(widths: readonly ColumnWidth[], roomPx: number) {
  const plain = layOut(widths, PLAIN)
  return plain.minWidth <= roomPx ? plain : layOut(widths, COMPACT)
}

function layOut(given: readonly ColumnWidth[], density: Density) {
  const widths = given.map((width) =>
    typeof width === 'number'
      ? Math.ceil(((width - PLAIN.paddingPx) * density.fontPx) / PLAIN.fontPx) + density.paddingPx
      : width,
  )
  const minWidth = widths.reduce<number>(
    (sum, width) => sum + (typeof width === 'number' ? width : density.narrowestFreePx),
    0,
  )
  return { widths, minWidth, isCompact: density === COMPACT }
}

/** The inner width of a frame; without end while it is not watched. */
export function useRoom(frame: RefObject<HTMLElement | null>, isWatched: boolean): number {
  const [roomPx, setRoomPx] = useState(Number.POSITIVE_INFINITY)
  useLayoutEffect(() => {
    const element = frame.current
    if (!isWatched || !element) return
    // A hidden tab has no width; what was measured before is still right when it comes back.
    const measure = () => element.clientWidth > 0 && setRoomPx(element.clientWidth)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [frame, isWatched])
  return roomPx
}
