import type { Measurement } from '../all.ts'
import { median } from './median.ts'

type Action = () => unknown

interface Contest {
  action: Action
  yardstick: Action
  rounds: number
  limit: number
}

export async function measureSideBySide(
  name: string,
  { action, yardstick, rounds, limit }: Contest,
): Promise<Measurement> {
  const [yardstickMs, ms] = await timeInTurns([yardstick, action], rounds)
  return compareTimes(name, [ms, yardstickMs], limit)
}

/**
 * The median time of each action. They run in turn, so that whatever else the machine does slows all alike.
 * `tidyUp` follows every run, and is not timed.
 */
export async function timeInTurns<const Actions extends Action[]>(
  actions: Actions,
  rounds: number,
  tidyUp?: (action: Action) => unknown,
) {
  const times = actions.map((): number[] => [])
  for (let round = 0; round < rounds; round++) {
    for (const [index, action] of actions.entries()) {
      const startedAt = performance.now()
      await action()
      times[index]!.push(performance.now() - startedAt)
      await tidyUp?.(action)
    }
  }
  return times.map(median) as { [Index in keyof Actions]: number }
}

export function compareTimes(
  name: string,
  [ms, yardstickMs]: [number, number],
  limit: number,
  note = '',
): Measurement {
  const text = (time: number) => `${time.toFixed(time < 10 ? 2 : 0)} ms`
  return { name, ratio: ms / yardstickMs, limit, detail: `${text(ms)} / ${text(yardstickMs)}${note}` }
}
