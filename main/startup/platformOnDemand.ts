import type { ChromiumPlatform } from '../../platform/chromium/chromiumPlatform.ts'
import { providePlatform } from '../runtime/platformAccess.ts'
import { secureWindows } from '../security/windowSecurity.ts'

/**
 * Runs a command line that has no desktop. Few commands need a window, so the platform loads with the first that asks
 * for it; and it is closed at the end, for an open browser would keep the process alive.
 */
export async function withPlatformOnDemand<Result>(run: () => Promise<Result>): Promise<Result> {
  let loading: Promise<ChromiumPlatform> | undefined
  providePlatform(() => {
    loading ??= loadPlatform()
    return loading
  })
  try {
    return await run()
  } finally {
    providePlatform(undefined)
    await loading?.then(
      (platform) => platform.close(),
      () => {},
    )
  }
}

async function loadPlatform(): Promise<ChromiumPlatform> {
  const platform = (await import('./createPlatform.ts')).createPlatform()
  secureWindows(platform.windows)
  return platform
}
