import type { PageSession, WindowContents } from '../../platform/windows.ts'

/** Keeps a window on the page that the main process loaded. There is no list of sites that pages may open. */
export function secureWindowContents(contents: WindowContents): void {
  contents.refuseNavigation()
  contents.refuseEmbeddedViews()
  contents.refuseNewWindows()
  denySessionPermissions(contents.session)
}

function denySessionPermissions(session: PageSession): void {
  session.refusePermissions()
}
