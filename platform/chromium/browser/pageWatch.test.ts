/*
 * Feeds watchPages one page that nobody asked for and counts its commands: a settings page costs
 * one Target.closeTarget, a print page none.
 */
import { expect, test, vi } from 'vitest'
import type { Session } from './browserPipe.ts'
import { watchPages } from './pageWatch.ts'

test.each([
  ['chrome://print/', 0],
  ['edge://print/', 0],
  ['edge://settings/', 1],
])('the pages through which a browser prints stay open, and its others close: %s', (url, count) => {
  // This must return a promise, because watchPages chains a catch to it.
  const send = vi.fn(async () => {})
  let tellPage: (created: unknown) => void = () => {}
  const on = (event: string, listener: typeof tellPage) => {
    if (event === 'Target.targetCreated') tellPage = listener
  }
  watchPages({ send, on } as unknown as Session, { isDevelopment: false })
  tellPage({ targetInfo: { type: 'page', targetId: 'a', url } })
  expect(send).toHaveBeenCalledTimes(count)
})
