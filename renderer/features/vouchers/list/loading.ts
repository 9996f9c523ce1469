import { sortVouchersForDisplay } from '../../../../shared/vouchers/voucherOrder.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { bad } from '../../../ui/index.ts'
import { readPrintPreferences } from '../print/voucherPreview.ts'
import { canOperate, type ListScreen } from './listScreen.ts'
import { NO_VOUCHERS, show, takeRows } from './listState.ts'

/** What the system and the user have set. Where it can't be read, the usual values stay. */
export async function loadSettings({ store }: ListScreen): Promise<void> {
  if (!bridge.isDesktop) return
  try {
    const [defaults, preferences] = await Promise.all([
      bridge.api.settings.runtimeDefaults(),
      bridge.api.settings.preferences(),
    ])
    const { layout, gap } = readPrintPreferences(preferences)
    const activeStatusTab = defaults.voucher_list_default_status
    store.setState((state) => ({ ...show(state, { activeStatusTab }), printLayout: layout, printGap: gap }))
  } catch (error) {
    console.error('load voucher list settings failed', error)
  }
}

/** Shows the vouchers as they are stored now. */
export async function loadRows(screen: ListScreen, options?: { trackDiff?: boolean }): Promise<void> {
  const error = await reloadRows(screen, options)
  if (error !== null) screen.store.setState({ message: bad(error) })
}

/** Loads the vouchers for a caller who has something to tell: answers what went wrong, or null. */
export async function reloadRows(
  { store, beginRows }: ListScreen,
  { trackDiff = false }: { trackDiff?: boolean } = {},
): Promise<string | null> {
  const { currentLedger, currentPeriod } = useLedgerStore.getState()
  const isWanted = beginRows()
  if (!currentLedger || !canOperate()) {
    store.setState({ ...NO_VOUCHERS, loading: false })
    return null
  }
  store.setState({ loading: true })
  try {
    const rows = await bridge.api.voucher.list({
      ledgerId: currentLedger.id,
      period: currentPeriod || undefined,
      status: 'all',
    })
    if (isWanted()) {
      store.setState((state) => takeRows(state, sortVouchersForDisplay(rows), trackDiff ? new Date() : null))
    }
  } catch (error) {
    if (!isWanted()) return null
    store.setState((state) => ({ ...show(state, { allRows: [] }), loading: false }))
    return failureText(error, '加载凭证失败')
  }
  return null
}

/** Rejects when the state of the period can't be read. */
export async function loadPeriodStatus({ store, beginPeriodStatus }: ListScreen): Promise<void> {
  const { currentLedger, currentPeriod } = useLedgerStore.getState()
  const isWanted = beginPeriodStatus()
  if (!currentLedger || !currentPeriod || !canOperate()) {
    store.setState({ periodStatus: null })
    return
  }
  try {
    const periodStatus = await bridge.api.period.status(currentLedger.id, currentPeriod)
    if (isWanted()) store.setState({ periodStatus })
  } catch (error) {
    if (isWanted()) throw error
  }
}

/** Nobody waits for it: a period whose state is unknown counts as open. */
export async function followPeriodStatus(screen: ListScreen): Promise<void> {
  try {
    await loadPeriodStatus(screen)
  } catch (error) {
    reportStatusFailure(error)
    screen.store.setState({ periodStatus: null })
  }
}

export function reportStatusFailure(error: unknown): void {
  console.error('load voucher list period status failed', error)
}
