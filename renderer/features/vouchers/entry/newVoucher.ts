import { bad, failureMessage, type Message } from '../../../ui/index.ts'
import { type EntryScreen, getActivePeriod } from './entryScreen.ts'
import { readModes } from './entryView.ts'
import { loadNextNumber, loadVouchersOfPeriod } from './loading.ts'
import { buildClosedPeriodEditMessage } from './voucherDate.ts'
import { clearGrid } from './voucherOnGrid.ts'

/** 新建: what was typed and not saved goes without a question. */
export async function handleNewVoucher(screen: EntryScreen): Promise<void> {
  const state = screen.store.getState()
  const period = getActivePeriod()
  if (state.saving || state.loadingVoucher) return
  if (readModes(state, period).isClosedPeriod) {
    screen.store.setState({ message: bad(buildClosedPeriodEditMessage(period ?? '')) })
  } else {
    await startNewVoucher(screen, null)
  }
}

/** Takes the next voucher at once; its date and number follow. The message tells why, and stands whatever they do. */
export async function startNewVoucher(screen: EntryScreen, message: Message | null): Promise<void> {
  const { store, begin, request } = screen
  const isWanted = begin('voucher')
  screen.leftToken = request?.token ?? null
  store.setState((state) => ({ ...clearGrid(state, getActivePeriod()), message }))
  const number = loadNextNumber(screen).catch((error) => {
    if (isWanted() && !message) store.setState({ message: failureMessage(error, '获取下一个凭证号失败') })
  })
  await Promise.all([number, loadVouchersOfPeriod(screen)])
}
