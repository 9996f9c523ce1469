import type { ChromiumPlatform } from '../../platform/chromium/chromiumPlatform.ts'
import type { Windows } from '../../platform/windows.ts'
import { consumeEmbeddedCliState } from '../runtime/embeddedCliState.ts'
import { providePlatform } from '../runtime/platformAccess.ts'
import { secureWindows } from '../security/windowSecurity.ts'

/**
 * Runs a command line that has no desktop. Few commands need a window, so the platform loads with the first that asks
 * for it; and it is closed at the end, for an open browser would keep the process alive.
 */
export async function withPlatformOnDemand(run: () => Promise<number>): Promise<number> {
  let loading: Promise<ChromiumPlatform> | undefined
  providePlatform(() => {
    loading ??= loadPlatform()
    return loading
  })
  try {
    const exitCode = await run()
    if (exitCode === 0 && loading && consumeEmbeddedCliState().keepAliveUntilWindowClose)
      await whenAllClosed((await loading).windows)
    return exitCode
  } finally {
    providePlatform(undefined)
    await loading?.then(
      (platform) => platform.close(),
      () => {},
    )
  }
}

/** A print preview stays as long as its user looks at it. */
async function whenAllClosed(windows: Windows): Promise<void> {
  await Promise.all(windows.list().map((window) => new Promise<void>((closed) => window.onceClosed(closed))))
}

async function loadPlatform(): Promise<ChromiumPlatform> {
  const platform = (await import('./createPlatform.ts')).createPlatform()
  secureWindows(platform.windows)
  return platform
}
