/*
 * Times one command as a process of its own beside a bare start of the runtime, then the same
 * command typed into a shell beside that process.
 */
import { LAUNCHER } from '../../test/support/launcher.ts'
import type { Measurement } from './all.ts'
import { openBenchCli } from './support/benchCli.ts'
import { compareTimes, timeInTurns } from './support/sideBySide.ts'

const LINES = 10

/** A command line starts a process for every command: what that costs beside the bare runtime. */
export async function run(): Promise<Measurement[]> {
  const { start, zelkacc, startBareRuntime } = openBenchCli()
  const [bareMs, commandMs] = await timeInTurns([startBareRuntime, () => zelkacc('auth list-users')], 20)
  // With no lines the shell merely starts and ends. Taking that time off leaves the commands: (400
  // - 300) / 10 makes 10 ms each.
  const shell = (lines: number) => () => start(LAUNCHER, [], 'auth list-users\n'.repeat(lines))
  const [busyMs, idleMs] = await timeInTurns([shell(LINES), shell(0)], 5)
  return [
    compareTimes(
      'zelkacc auth list-users on empty books, beside a bare start of the runtime',
      [commandMs, bareMs],
      2.5,
    ),
    compareTimes(
      'the same command typed in the shell, beside zelkacc with words',
      [(busyMs - idleMs) / LINES, commandMs],
      1.3,
    ),
  ]
}
