/*
 * Times an action against a yardstick and reports the ratio of their medians, which depends less
 * on the machine's speed than milliseconds do.
 */
import type { Measurement } from './all.ts'
import { median } from './median.ts'

interface Contest {
  action: () => unknown
  yardstick: () => unknown
  rounds: number
  limit: number
}

/** Runs the two in turn, so that whatever else the machine does slows both alike. */
export async function measureSideBySide(name: string, contest: Contest): Promise<Measurement> {
  const times = { action: [] as number[], yardstick: [] as number[] }
  for (let round = 0; round < contest.rounds; round++) {
    for (const side of ['yardstick', 'action'] as const) {
      const startedAt = performance.now()
      // Awaiting serves synchronous and asynchronous sides alike.
      await contest[side]()
      times[side].push(performance.now() - startedAt)
    }
  }
  const [ms, yardstickMs] = [median(times.action), median(times.yardstick)]
  const detail = `${Math.round(ms)} ms / ${Math.round(yardstickMs)} ms`
  // With medians of 30 ms and 20 ms the ratio is 1.5.
  return { name, ratio: ms / yardstickMs, limit: contest.limit, detail }
}
