import type { PageSession, WindowContents, Windows } from '../../platform/windows.ts'

/** Every window from now on is locked in before it loads anything. */
export function secureWindows(windows: Windows): void {
  windows.onCreated(({ contents }) => secureWindowContents(contents))
}

/** Locks a window's page in: it goes nowhere, opens nothing and is granted nothing. What we load into it still loads. */
export function secureWindowContents(contents: WindowContents): void {
  contents.refuseNavigation()
  contents.refuseEmbeddedViews()
  contents.refuseNewWindows()
  denySessionPermissions(contents.session)
}

/** Camera, notifications, devices: every question and every check is answered with no. */
export function denySessionPermissions(session: PageSession): void {
  session.refusePermissions()
}
