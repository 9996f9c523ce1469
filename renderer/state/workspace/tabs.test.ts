/*
 * Drives the real workspace store through its actions and checks which tabs it holds and which is
 * active. The store is one object shared by all the tests, so it is reset before each. A test then
 * lays out its tabs directly, calls the actions in question and compares the result.
 */
import { beforeEach, expect, test } from 'vitest'
import { BLANK_TAB_COMPONENT, type TabDescriptor } from './tabs.ts'
import { useUIStore } from './uiStore.ts'

const HOME: TabDescriptor = { id: 'home', title: '首页', componentType: 'Home' }
const ENTRY: TabDescriptor = { id: 'voucher-entry', title: '凭证录入', componentType: 'VoucherEntry' }
const LIST: TabDescriptor = { id: 'voucher-list', title: '凭证管理', componentType: 'VoucherList' }
const blank = (id: string): TabDescriptor => ({ id, title: '空白标签', componentType: BLANK_TAB_COMPONENT })

const store = () => useUIStore.getState()
/**
 * `setState` merges, so the menu fields stay as the reset left them.
 */
const open = (tabs: TabDescriptor[], activeTabId: string) => useUIStore.setState({ tabs, activeTabId })
/**
 * Folds order, page and active id into one flat list, with the active id last, so that a single
 * comparison covers all three.
 */
const shown = () => [...store().tabs.map((tab) => `${tab.id}=${tab.componentType}`), store().activeTabId]

beforeEach(() => store().resetWorkspace())

test('home opens once, under whatever id, and leaves a blank tab blank', () => {
  // Home stands under a blank tab's id here, as it does once it has been opened into one. It must
  // therefore be found by its component type, not by the id "home".
  open([{ ...HOME, id: 'blank-1' }, blank('blank-2')], 'blank-2')
  store().openTab(HOME)
  expect(shown()).toEqual(['blank-1=Home', `blank-2=${BLANK_TAB_COMPONENT}`, 'blank-1'])
})

test('an active blank tab takes the page, even when the page is open elsewhere', () => {
  open([ENTRY, blank('blank-1'), blank('blank-2')], 'blank-1')
  store().openTab(ENTRY)
  expect(shown()).toEqual([
    'voucher-entry=VoucherEntry',
    'blank-1=VoucherEntry',
    `blank-2=${BLANK_TAB_COMPONENT}`,
    'blank-1',
  ])
})

test('an open tab comes back in its place, with its old parameters unless new ones are given', () => {
  const params = { editVoucherId: 7 }
  open([{ ...ENTRY, params }, LIST], 'voucher-list')
  // The menu is open at first, so the check below also proves that `openTab` lifts it.
  store().setSuspended('accounting')
  store().openTab(ENTRY)
  expect(store()).toMatchObject({ activeTabId: 'voucher-entry', isMenuSuspended: false })
  expect(store().tabs[0]?.params).toBe(params)
  // New parameters replace the old ones as a whole: `editVoucherId` 7 is not merged in.
  store().openTab({ ...ENTRY, params: { editRequestKey: 1 } })
  expect(store().tabs[0]?.params).toEqual({ editRequestKey: 1 })
})

// Closing "b" at position 1 leaves a, c, d, where position 1 is now "c". Closing "d" at position 3
// leaves nothing there, so the last tab, "c", takes over. The other two rows don't touch the
// active tab.
test.each([
  { close: 'b', active: 'b', after: 'c' },
  { close: 'd', active: 'd', after: 'c' },
  { close: 'a', active: 'c', after: 'c' },
  { close: 'gone', active: 'c', after: 'c' },
])('closing $close while $active is active leaves $after active', ({ close, active, after }) => {
  open(
    ['a', 'b', 'c', 'd'].map((id) => ({ ...LIST, id })),
    active,
  )
  store().closeTab(close)
  expect(store().activeTabId).toBe(after)
})

test('closing the only tab leaves none active', () => {
  open([ENTRY], 'voucher-entry')
  store().closeTab('voucher-entry')
  expect(shown()).toEqual([null])
})

test('another chart takes the parameters of every page, but not the draft of an electronic voucher', () => {
  const draft = { sourceRecordId: 2 }
  open([{ ...ENTRY, params: { editVoucherId: 7, initialElectronicDraft: draft } }, LIST], 'voucher-list')
  store().restartLedgerPages()
  // Comparing entries shows that `editVoucherId` is gone as a key, which `toEqual` on the object
  // would not tell from a key set to undefined.
  const [entry, list] = store().tabs.map(({ params }) => params && Object.entries(params))
  expect([entry, list]).toEqual([[['initialElectronicDraft', draft]], undefined])
  // A draft that has been booked is known by its object.
  expect(entry?.[0]?.[1]).toBe(draft)
})
