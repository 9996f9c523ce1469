/*
 * Drives the watch with fake timers and a session that plays a page: `answers` decides whether
 * evaluations return, `load` how much processor time passes per second. Only a page that is
 * silent, busy and not printing may lead to the question.
 */
import { expect, test, vi } from 'vitest'
import type { Session } from '../browser/browserPipe.ts'
import { watchForHang } from './hangWatch.ts'

test.each([
  { page: 'answers', answers: true, load: 1, asked: false },
  { page: 'stands still before a print dialog', answers: false, load: 0, asked: false },
  { page: 'is being printed', answers: false, load: 1, isPrinting: true, asked: false },
  { page: 'never comes to an end', answers: false, load: 1, asked: true },
])('a page that $page: the user is asked: $asked', async ({ answers, load, isPrinting = false, asked }) => {
  vi.useFakeTimers()
  const startedAt = Date.now()
  const unanswered = Promise.withResolvers<void>()
  const sent: string[] = []
  const session = {
    async send(method: string) {
      sent.push(method)
      if (method === 'Runtime.evaluate' && !answers) await unanswered.promise
      // The promise stays resolved, so later evaluations return at once and the user is asked only
      // once.
      if (method === 'Runtime.terminateExecution') unanswered.resolve()
      // With load 1 the four seconds of measuring add 4, above the limit of 2; with load 0 they
      // add nothing.
      const cpuTime = (load * (Date.now() - startedAt)) / 1000
      return { processInfo: [{ type: 'renderer', cpuTime }] }
    },
  } as unknown as Session
  const askToStop = vi.fn(async () => true)
  let isOver = false
  const watch = watchForHang(session, {
    root: session,
    isOver: () => isOver,
    isPrinting: () => isPrinting,
    askToStop,
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(askToStop).toHaveBeenCalledTimes(asked ? 1 : 0)
  expect(sent.includes('Runtime.terminateExecution')).toBe(asked)
  // Set before the pending evaluation is released, so that the loop ends instead of taking another
  // look.
  isOver = true
  unanswered.resolve()
  await vi.advanceTimersByTimeAsync(60_000)
  await watch
  vi.useRealTimers()
})
