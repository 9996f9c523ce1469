/*
 * Shows the entries of the module that the sidebar has put into `suspendedModule`, as a modal grid
 * worked by mouse or arrow keys. The outer component decides whether there is anything to show,
 * and the inner one handles focus: into the grid on mounting, and back to where it was when the
 * menu is dismissed. Choosing an entry hands it to `openTab` instead of calling `close`.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { getVisibleModuleSubMenus, type MenuEntry } from '../state/workspace/modules.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { classes } from '../ui/index.ts'

/**
 * Must agree with `grid-cols-3` on the panel: the up and down arrows move by this many buttons.
 */
const COLUMNS = 3

/** The feature menu of a module, over the workspace. */
export function SuspendedOverlay({ user }: { user: UserOutput }) {
  const module = useUIStore((state) => state.suspendedModule)
  const standard = useLedgerStore((state) => state.currentLedger?.standard_type)
  const entries = module ? getVisibleModuleSubMenus(module, standard, user) : []
  const isEmpty = module !== null && entries.length === 0

  // A module without a visible entry draws nothing, yet the store would still hold it as open, so
  // it is reset. `isEmpty` is false for null, which keeps the reset from repeating.
  useEffect(() => {
    if (isEmpty) useUIStore.getState().setSuspended(null)
  }, [isEmpty])

  // The key mounts a new menu when the module changes under an open one. Otherwise the focus
  // effect, which runs only on mounting, would not reach the new entries.
  return entries.length > 0 && <FeatureMenu key={module} entries={entries} />
}

function FeatureMenu({ entries }: { entries: MenuEntry[] }) {
  const panel = useRef<HTMLDivElement>(null)
  // Taken on the first render, before the effect below moves the focus into the menu; later
  // renders do not change it.
  const focusedBefore = useRef(document.activeElement)
  const activeTabId = useUIStore((state) => state.activeTabId)
  const { openTab, setSuspended } = useUIStore.getState()

  useEffect(() => {
    const buttons = panel.current?.querySelectorAll('button')
    const current = panel.current?.querySelector<HTMLElement>('[aria-current="page"]')
    ;(current ?? buttons?.[0])?.focus()
  }, [])

  function close() {
    setSuspended(null)
    if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus()
  }

  // From index 4, ArrowUp goes to 1 and ArrowDown to 7. A step past either end finds no button and
  // leaves the focus alone. Keys not handled here return before `preventDefault`, so Enter and Tab
  // keep their usual effect.
  function press(event: KeyboardEvent) {
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -COLUMNS,
      ArrowDown: COLUMNS,
    }
    const buttons = [...(panel.current?.querySelectorAll('button') ?? [])]
    const step = steps[event.key]
    if (event.key === 'Escape') close()
    else if (step) buttons[buttons.indexOf(event.target as HTMLButtonElement) + step]?.focus()
    else return
    event.preventDefault()
  }

  return (
    <div
      role="dialog"
      aria-modal
      aria-label="功能菜单"
      tabIndex={-1}
      onKeyDown={press}
      onClick={(event) => event.target === event.currentTarget && close()}
      className="absolute inset-0 z-20 overflow-auto bg-shade-light px-5 py-5 outline-none wide:px-8 wide:py-7"
    >
      <div
        ref={panel}
        className="grid max-w-[680px] grid-cols-3 gap-3 rounded-dialog bg-sheet p-4 shadow-dialog"
      >
        {entries.map(({ id, title, componentType }) => (
          <button
            key={id}
            type="button"
            aria-current={id === activeTabId ? 'page' : undefined}
            onClick={() => openTab({ id, title, componentType })}
            className={classes(
              'h-[76px] rounded-panel border border-line px-3 font-semibold transition-colors select-none focus-ring',
              'hover:border-accent hover:bg-accent-weak hover:text-accent-pressed',
              'focus-visible:bg-accent-weak focus-visible:text-accent-pressed',
              'aria-[current=page]:border-accent aria-[current=page]:bg-accent-weak aria-[current=page]:text-accent-pressed',
              titleSize(title),
            )}
          >
            {title}
          </button>
        ))}
      </div>
    </div>
  )
}

/** Longer titles are set smaller, so that each stays on one line. */
function titleSize(title: string): string {
  // Spreading counts code points, so a character outside the basic plane counts once, where
  // `title.length` would say two.
  const length = [...title].length
  if (length <= 6) return 'text-[17px]'
  if (length <= 8) return 'text-[16px]'
  return length <= 10 ? 'text-[15px]' : 'text-[14px]'
}
