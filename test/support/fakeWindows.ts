import { onTestFinished } from 'vitest'
import { providePlatform } from '../../main/runtime/platformAccess.ts'
import type { Platform } from '../../platform/platform.ts'
import { createFakeWindows, type FakeWindow, type FakeWindows } from '../../platform/windows.fake.ts'

/** For the running test, commands get windows without a screen, each with these answers. */
export function provideFakeWindows(answers: Partial<FakeWindow['answers']> = {}): FakeWindows {
  const windows = createFakeWindows()
  windows.onCreated((window) => Object.assign((window as FakeWindow).answers, answers))
  providePlatform(() => ({ windows }) as Partial<Platform> as Platform)
  onTestFinished(() => providePlatform(undefined))
  return windows
}
