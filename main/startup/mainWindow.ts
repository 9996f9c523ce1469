import type { Platform } from '../../platform/platform.ts'
import { protectMainWindow } from './closeGuard.ts'

/** Resolves when its page has loaded, or the user has closed it before. */
export async function openMainWindow(platform: Platform): Promise<void> {
  const window = platform.windows.create({
    width: 1280,
    height: 800,
    minWidth: 1024,
    minHeight: 700,
    show: false,
    bridge: 'main',
  })
  protectMainWindow(platform, window)
  window.onceReadyToShow(window.show)
  await window.load({ ui: 'main' }).catch((error) => {
    if (!window.isClosed()) throw error
  })
}
