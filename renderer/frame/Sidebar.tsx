/*
 * Draws the main navigation from the modules that `getVisibleMainModules` grants the user. Home
 * opens its tab at once, while another module only sets `suspendedModule` in the UI store, from
 * which SuspendedOverlay takes the menu it lays over the workspace. The highlight is read from the
 * same store, so a menu that is closed elsewhere releases its button here too.
 */
import {
  BookOpen,
  ChartColumn,
  House,
  type LucideIcon,
  NotebookPen,
  Settings2,
  SlidersHorizontal,
} from 'lucide-react'
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { getVisibleMainModules, type ModuleId, resolveStartupTabPreset } from '../state/workspace/modules.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { classes } from '../ui/index.ts'

/**
 * As a Record over ModuleId, this fails to compile when a module is added without an icon.
 */
const ICONS: Record<ModuleId, LucideIcon> = {
  home: House,
  'ledger-settings': Settings2,
  accounting: NotebookPen,
  'ledger-query': BookOpen,
  reports: ChartColumn,
  'system-settings': SlidersHorizontal,
}

export function Sidebar({ user }: { user: UserOutput }) {
  const openModule = useUIStore((state) => state.suspendedModule)
  const isHomeActive = useUIStore((state) =>
    state.tabs.some((tab) => tab.id === state.activeTabId && tab.componentType === 'Home'),
  )

  // Reads the store at the moment of the press. With the menu of `reports` open, pressing
  // `reports` again sets null and closes it, while `accounting` replaces it directly.
  function press(module: ModuleId) {
    const { openTab, setSuspended, suspendedModule } = useUIStore.getState()
    if (module === 'home') openTab(resolveStartupTabPreset('home'))
    else setSuspended(suspendedModule === module ? null : module)
  }

  return (
    <aside
      aria-label="主导航"
      className="flex w-[156px] shrink-0 flex-col text-desk-text select-none wide:w-[184px]"
    >
      <div className="px-[22px] pt-[18px] pb-[18px]">
        <p className="font-semibold whitespace-nowrap wide:text-[16px]">Zelk Accounting</p>
        <p className="text-[11px] leading-4 opacity-75">Financial Console</p>
      </div>
      <nav aria-label="功能模块" className="flex flex-col gap-1 px-3">
        {getVisibleMainModules(user).map(({ id, label }) => {
          const Icon = ICONS[id]
          // An open menu takes the highlight from home, though the home tab may still lie in front
          // beneath it, so two buttons are not lit at once.
          const isPressed = id === 'home' ? !openModule && isHomeActive : openModule === id
          return (
            <button
              key={id}
              type="button"
              aria-pressed={isPressed}
              onClick={() => press(id)}
              className={classes(
                'flex h-[38px] items-center gap-2.5 rounded-control border border-transparent px-3 text-left transition-colors select-none',
                isPressed
                  ? 'bg-sheet font-semibold text-accent-pressed focus-ring-inside'
                  : 'hover:bg-desk-text/15 focus-visible:border-desk-text',
              )}
            >
              <Icon size={16} aria-hidden />
              {label}
            </button>
          )
        })}
      </nav>
    </aside>
  )
}
