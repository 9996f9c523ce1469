/*
 * Checks when withPlatformOnDemand closes its platform: after the last window if a successful
 * command asked to stay, or else at once.
 */
import { expect, test, vi } from 'vitest'
import { createFakeWindows } from '../../platform/windows.fake.ts'
import { requestEmbeddedCliKeepAlive } from '../runtime/embeddedCliState.ts'
import { findPlatform } from '../runtime/platformAccess.ts'
import { withPlatformOnDemand } from './platformOnDemand.ts'

/**
 * One platform serves all three cases, so each case clears the count of close first.
 */
const platform = { windows: createFakeWindows(), close: vi.fn() }
// The factory runs ahead of the constants above, but reads platform only when createPlatform is
// called.
vi.mock('./createPlatform.ts', () => ({ createPlatform: () => platform }))

test.each([
  { keepAlive: true, exitCode: 0, waits: true },
  { keepAlive: false, exitCode: 0, waits: false },
  { keepAlive: true, exitCode: 10, waits: false },
])('a command that leaves a window open, with %o', async ({ keepAlive, exitCode, waits }) => {
  platform.close.mockClear()
  const window = platform.windows.create({ width: 1, height: 1, show: true, bridge: 'printPreview' })
  const ran = Promise.withResolvers<void>()
  const ended = withPlatformOnDemand(async () => {
    await findPlatform()
    if (keepAlive) requestEmbeddedCliKeepAlive()
    ran.resolve()
    return exitCode
  })
  await ran.promise
  // Lets the waiting promise steps run, so that a close which waits for no window has already
  // happened when it is counted.
  await new Promise(setImmediate)
  expect(platform.close).toHaveBeenCalledTimes(waits ? 0 : 1)
  window.destroy()
  expect(await ended).toBe(exitCode)
  expect(platform.close).toHaveBeenCalledOnce()
})
