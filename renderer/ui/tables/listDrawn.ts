import { defaultRangeExtractor, type Range } from '@tanstack/react-virtual'

/**
 * Which lines a long grid with fields draws: those in sight, the one with the focus and its neighbours for the Tab
 * key, and any others that are named. An index of -1 is none.
 */
export function listDrawn(range: Range, currentIndex: number, ...others: number[]): number[] {
  const kept = currentIndex < 0 ? [] : [currentIndex - 1, currentIndex, currentIndex + 1]
  const drawn = new Set([...defaultRangeExtractor(range), ...kept, ...others])
  return [...drawn].filter((index) => index >= 0 && index < range.count).sort((a, b) => a - b)
}
