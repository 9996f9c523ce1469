/*
 * Keeps the open tabs, the active one, the ledger dialog and the feature menu in one zustand
 * store. The tab rules themselves are pure functions in `tabs.ts`: an action hands them the
 * current state and merges what they return. Opening a page or a blank tab also lifts the menu,
 * whereas closing or activating a tab leaves it as it is.
 */
import { create } from 'zustand'
import type { ModuleId } from './modules.ts'
import {
  createBlankTab,
  type OpenTabs,
  placeTab,
  removeTab,
  restartLedgerPages,
  type TabDescriptor,
} from './tabs.ts'

export type LedgerDialog = 'create' | 'delete'

interface UIState extends OpenTabs {
  /** Which ledger dialog covers the window. */
  ledgerDialog: LedgerDialog | null
  /** A feature menu lies over the workspace: true exactly when `suspendedModule` is set. */
  isMenuSuspended: boolean
  suspendedModule: ModuleId | null
}

interface UIStore extends UIState {
  openTab(tab: TabDescriptor): void
  addBlankTab(): void
  closeTab(id: string): void
  setActiveTab(id: string): void
  restartLedgerPages(): void
  setSuspended(module: ModuleId | null): void
  resetWorkspace(): void
}

/**
 * Spread as a pair, so that the flag and the module can't disagree.
 */
const NO_MENU = { isMenuSuspended: false, suspendedModule: null }
const EMPTY: UIState = { tabs: [], activeTabId: null, ledgerDialog: null, ...NO_MENU }

export const useUIStore = create<UIStore>()((set) => ({
  ...EMPTY,
  openTab: (tab) => set((state) => ({ ...placeTab(state, tab), ...NO_MENU })),
  addBlankTab: () =>
    set((state) => {
      const blank = createBlankTab()
      return { tabs: [...state.tabs, blank], activeTabId: blank.id, ...NO_MENU }
    }),
  closeTab: (id) => set((state) => removeTab(state, id)),
  // The id is not checked against the open tabs.
  setActiveTab: (id) => set({ activeTabId: id }),
  restartLedgerPages: () => set(({ tabs }) => ({ tabs: restartLedgerPages(tabs) })),
  setSuspended: (module) => set({ isMenuSuspended: module !== null, suspendedModule: module }),
  // `set` merges, so the data falls back to empty, the ledger dialog included, while the actions
  // stay.
  resetWorkspace: () => set(EMPTY),
}))
