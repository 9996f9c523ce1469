/** The kinds of pages. Whoever opens a tab names one of them, and the frame has a page for each. */
export type PageType =
  | 'Home'
  | 'VoucherEntry'
  | 'VoucherList'
  | 'VoucherQuery'
  | 'SubjectSettings'
  | 'AuxiliarySettings'
  | 'InitialBalance'
  | 'CashFlowMapping'
  | 'SystemParams'
  | 'MyPreferences'
  | 'UserManagement'
  | 'AuditLogPage'
  | 'ElectronicVoucherPage'
  | 'AccountingStandard'
  | 'PeriodClose'
  | 'PLCarryForward'
  | 'PLSettle'
  | 'Backup'
  | 'BalanceSheet'
  | 'IncomeStatement'
  | 'ActivityStatement'
  | 'CashFlowStatement'
  | 'EquityStatement'
  | 'ReportQuery'
  | 'TaxTemplate'
  | 'SubjectBalance'
  | 'DetailLedger'
  | 'Journal'
  | 'AuxiliaryBalance'
  | 'AuxiliaryDetail'

/** One workspace tab: which page it shows, and with what. */
export interface TabDescriptor {
  id: string
  title: string
  componentType: PageType | typeof BLANK_TAB_COMPONENT
  /** Handed to the page as properties. */
  params?: object
  /** Counts how often the page has begun afresh in its tab. */
  restartCount?: number
}

/** What every page of the workspace receives, beside the parameters of its tab. */
export interface WorkspacePageProps {
  title: string
  componentType: PageType
  /** True only while the page's tab is the active one. */
  isActive: boolean
}

export interface OpenTabs {
  tabs: TabDescriptor[]
  activeTabId: string | null
}

export const BLANK_TAB_COMPONENT = '__blank_tab__'
const HOME_COMPONENT = 'Home'

/** What is typed on these pages belongs to no ledger, and stays when the ledger or its chart changes. */
const PAGES_OF_NO_LEDGER: TabDescriptor['componentType'][] = [
  'AccountingStandard',
  'UserManagement',
  'SystemParams',
  'MyPreferences',
]

export function isLedgerPage({ componentType }: TabDescriptor): boolean {
  return !PAGES_OF_NO_LEDGER.includes(componentType)
}

export function isBlankTab(tab: TabDescriptor): boolean {
  return tab.componentType === BLANK_TAB_COMPONENT
}

export function createBlankTab(): TabDescriptor {
  const random = Math.random().toString(36).slice(2, 7)
  return { id: `blank-${Date.now()}-${random}`, title: '空白标签', componentType: BLANK_TAB_COMPONENT }
}

/** Opens a page: home only once, then into the active blank tab, then in its own open tab, else at the end. */
export function placeTab({ tabs, activeTabId }: OpenTabs, wanted: TabDescriptor): OpenTabs {
  const home =
    wanted.componentType === HOME_COMPONENT && tabs.find((tab) => tab.componentType === HOME_COMPONENT)
  if (home) return { tabs, activeTabId: home.id }

  const active = tabs.find((tab) => tab.id === activeTabId)
  if (active && isBlankTab(active)) {
    return { tabs: tabs.map((tab) => (tab === active ? { ...wanted, id: tab.id } : tab)), activeTabId }
  }

  const open = tabs.find((tab) => tab.id === wanted.id && !isBlankTab(tab))
  if (open) {
    return { tabs: tabs.map((tab) => (tab === open ? mergeGiven(tab, wanted) : tab)), activeTabId: open.id }
  }
  return { tabs: [...tabs, wanted], activeTabId: wanted.id }
}

/** Closes a tab; the neighbour that moves into the active tab's place becomes active. */
export function removeTab({ tabs, activeTabId }: OpenTabs, id: string): OpenTabs {
  const position = tabs.findIndex((tab) => tab.id === id)
  if (position < 0) return { tabs, activeTabId }
  const rest = tabs.filter((tab) => tab.id !== id)
  if (activeTabId !== id) return { tabs: rest, activeTabId }
  return { tabs: rest, activeTabId: (rest[position] ?? rest.at(-1))?.id ?? null }
}

/** Begins every page of the ledger afresh, and without its parameters: they may name subjects that are gone. */
export function restartLedgerPages(tabs: TabDescriptor[]): TabDescriptor[] {
  return tabs.map((tab) =>
    isLedgerPage(tab)
      ? { ...tab, params: keepDraft(tab.params), restartCount: (tab.restartCount ?? 0) + 1 }
      : tab,
  )
}

/**
 * The draft of an electronic voucher names no subject, and a voucher saved without it would leave the document unbooked.
 * It stays the same object, by which a booked one is known.
 */
function keepDraft(params: { initialElectronicDraft?: object } = {}): object | undefined {
  const { initialElectronicDraft } = params
  return initialElectronicDraft && { initialElectronicDraft }
}

/** A menu entry names no parameters and brings a page back with those it had. */
function mergeGiven(tab: TabDescriptor, given: TabDescriptor): TabDescriptor {
  return { ...tab, ...given, params: given.params ?? tab.params }
}
