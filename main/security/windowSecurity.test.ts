/*
 * Hooks the lock to the creation of a fake window and checks that all four refusals stand while
 * the list of loaded pages is still empty.
 */
import { expect, test } from 'vitest'
import { createFakeWindows } from '../../platform/windows.fake.ts'
import { secureWindowContents } from './windowSecurity.ts'

test('a new window is locked in before anything loads', async () => {
  const windows = createFakeWindows()
  windows.onCreated(({ contents }) => secureWindowContents(contents))
  const window = windows.create({ width: 1280, height: 800, show: false, bridge: 'main' })
  expect(window.contents.refused).toEqual(
    new Set(['navigation', 'embeddedViews', 'newWindows', 'permissions']),
  )
  expect(window.loaded).toEqual([])
})
