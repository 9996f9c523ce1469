/*
 * Builds the signed-in page: the sidebar on the left, and beside it the header, the tabs and the
 * workspace. The hooks called here take care of the ledger list, the standard and the wallpaper
 * for as long as the frame is mounted.
 */
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { useWallpaperStore } from '../state/user/wallpaperStore.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { Desk } from '../ui/index.ts'
import { Header } from './Header.tsx'
import { Sidebar } from './Sidebar.tsx'
import { SuspendedOverlay } from './SuspendedOverlay.tsx'
import { TabBar } from './TabBar.tsx'
import { useLedgerList, useUserWallpaper } from './useFrameData.ts'
import { useStandardFromElsewhere } from './useStandardFromElsewhere.ts'
import { Workspace } from './Workspace.tsx'

/** The frame in which a signed-in user works. Each user has one of their own: give it a `key`. */
export function MainLayout({ user }: { user: UserOutput }) {
  const wallpaperUrl = useWallpaperStore((state) => state.wallpaper.wallpaperUrl)
  // While suspended, the workspace stays mounted and keeps its state, but `inert` bars focus and
  // clicks. The overlay is its sibling, not its child, so it can still be used. `|| undefined`
  // removes the data attribute, which would otherwise be written as "false".
  const isSuspended = useUIStore((state) => state.isMenuSuspended)
  useLedgerList(user)
  useStandardFromElsewhere()
  useUserWallpaper()
  return (
    <Desk wallpaperUrl={wallpaperUrl} className="flex">
      <div className="absolute inset-0 -z-10 bg-linear-to-r from-desk-dim from-15% to-desk-dim-end" />
      <Sidebar user={user} />
      <section
        aria-label="工作区"
        className="my-2 mr-2 flex min-w-0 flex-1 flex-col overflow-hidden rounded-panel bg-sheet shadow-popup"
      >
        <Header user={user} />
        <TabBar />
        <div className="relative min-h-0 flex-1">
          <div className="h-full" inert={isSuspended} data-suspended={isSuspended || undefined}>
            <Workspace />
          </div>
          <SuspendedOverlay user={user} />
        </div>
      </section>
    </Desk>
  )
}
