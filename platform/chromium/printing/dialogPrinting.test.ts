/*
 * Runs `printWithDialog` against a fake page, fake printers and a fake clock, and checks both the
 * answer and the time it takes. The session says only whether the page was drawn; the printers
 * list job 7, the last one known, until `system.jobAt`, and job 8 from then on.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Session } from '../browser/browserPipe.ts'
import { printWithDialog } from './dialogPrinting.ts'

/**
 * The mocks are lifted above the imports, so the state they use has to be lifted with them.
 */
const system = vi.hoisted(() => ({ jobAt: 0 }))

// The system's printers, which list job 8 from a given moment on, and a clock that never waits.
vi.mock('node:child_process', () => ({
  execFile(
    program: string,
    _args: string[],
    _options: object,
    answer: (error: null, output: object) => void,
  ) {
    const job = Date.now() >= system.jobAt ? 8 : 7
    // `lpstat` names printer and job in one line, while PowerShell gives the number first and then
    // the printers.
    answer(null, { stdout: program === 'lpstat' ? `财务室-${job} admin` : `${job}\n财务室` })
  },
}))
vi.mock('node:timers/promises', () => ({ setTimeout: async (ms: number) => vi.advanceTimersByTime(ms) }))

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const NEVER = Infinity

// The last pair bounds the seconds spent. With a look every 150 ms, a job due at 1 s is seen at
// 1.05 s, and the wait of 5 s ends after 34 looks, at 5.1 s.
test.each<[string, NodeJS.Platform, boolean, number, string | undefined, [number, number]]>([
  ['a cancel', 'linux', false, NEVER, '打印已取消', [0, 4]],
  ['a print, once the printer has it', 'linux', true, 1, undefined, [1, 2]],
  ['a print into a file, once it has had time to be written', 'linux', true, NEVER, undefined, [3, 6]],
  ['a long print on Windows', 'win32', true, 30, undefined, [30, 31]],
  ['a print on Windows that reaches no printer', 'win32', true, NEVER, '打印机没有收到任务', [60, 61]],
])('the dialog tells %s', async (_, platform, isDrawn, jobSeconds, reason, [earliest, latest]) => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform)
  system.jobAt = jobSeconds * 1000
  const session = { send: async () => ({ result: { value: isDrawn } }) } as unknown as Session
  const answer = await printWithDialog(session, { silent: false, printBackground: true, landscape: false }, 7)
  expect(answer).toEqual({ success: !reason, reason })
  expect(Date.now() / 1000).toSatisfy((seconds) => seconds >= earliest && seconds <= latest)
})
