/*
 * Ties the buttons of the voucher list to the operations behind them and keeps a command from
 * overlapping with itself. runCommand looks the handler up in COMMANDS, lists the command in
 * running while the handler lasts and takes it out afterwards, also when the handler throws.
 * Refreshing and editing are done here; status actions, swapping, renumbering and printing are
 * handed on.
 */
import { DELETED } from '../../../../shared/vouchers/voucherStatus.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { openVoucher } from '../../../state/workspace/openVoucher.ts'
import { bad } from '../../../ui/index.ts'
import { buildClosedPeriodEditMessage } from '../entry/voucherDate.ts'
import { handleRenumberVouchers, handleSwapPositions, runBatchAction } from './changes.ts'
import type { ListScreen } from './listScreen.ts'
import type { ListCommand } from './listState.ts'
import { loadPeriodStatus, loadRows } from './loading.ts'
import { handleOpenPrintDialog } from './printing.ts'

/**
 * The Record type demands an entry for each ListCommand, so a command added there does not compile
 * until it has a handler.
 */
const COMMANDS: Record<ListCommand, (screen: ListScreen) => void | Promise<void>> = {
  refresh: handleRefresh,
  edit: handleEditSelected,
  swap: handleSwapPositions,
  renumber: handleRenumberVouchers,
  print: handleOpenPrintDialog,
  audit: (screen) => runBatchAction(screen, 'audit'),
  bookkeep: (screen) => runBatchAction(screen, 'bookkeep'),
  unaudit: (screen) => runBatchAction(screen, 'unaudit'),
  unbookkeep: (screen) => runBatchAction(screen, 'unbookkeep'),
  delete: (screen) => runBatchAction(screen, 'delete'),
  restoreDelete: (screen) => runBatchAction(screen, 'restoreDelete'),
  purgeDelete: (screen) => runBatchAction(screen, 'purgeDelete'),
}

/** Runs what a button stands for. While that and its reload last, the same is not begun again. */
export async function runCommand(screen: ListScreen, command: ListCommand): Promise<void> {
  const { store } = screen
  if (store.getState().running.includes(command)) return
  // Done before the first await, so that a second press straight after the first already finds the
  // command listed.
  store.setState(({ running }) => ({ running: [...running, command] }))
  try {
    await COMMANDS[command](screen)
  } finally {
    // Filters the list as it is now, since other commands may have started or ended in the
    // meantime.
    store.setState(({ running }) => ({ running: running.filter((other) => other !== command) }))
  }
}

/** 刷新: also tells what has changed since the last load. */
async function handleRefresh(screen: ListScreen): Promise<void> {
  screen.store.setState({ message: null })
  await loadRows(screen, { trackDiff: true })
  try {
    await loadPeriodStatus(screen)
  } catch (error) {
    const told = bad(`读取期间状态失败：${failureText(error, '请稍后重试')}`)
    // An error that loadRows has left in message wins; the one about the period is shown only
    // where nothing stands yet.
    screen.store.setState(({ message }) => ({ message: message ?? told }))
  }
}

function handleEditSelected(screen: ListScreen): void {
  const { selected, periodStatus } = screen.store.getState()
  const [id, ...others] = selected
  const show = (text: string) => screen.store.setState({ message: bad(text) })
  // A closed period refuses before the ticks are looked at. While periodStatus is null, editing
  // goes on.
  if (periodStatus?.is_closed === 1) {
    show(buildClosedPeriodEditMessage(useLedgerStore.getState().currentPeriod))
  } else if (id === undefined) show('请先勾选一张凭证')
  else if (others.length > 0) show('一次只能修改一张凭证')
  else {
    screen.store.setState({ message: null })
    openVoucherForEdit(screen, id)
  }
}

/** Shows one voucher on the entry screen. */
export function openVoucherForEdit({ store }: ListScreen, id: number): void {
  // Searches allRows, so a voucher that the status tab hides is found as well.
  const voucher = store.getState().allRows.find((row) => row.id === id)
  if (!voucher) store.setState({ message: bad('凭证不存在') })
  else if (voucher.status === DELETED)
    store.setState({ message: bad('已删除凭证仅支持撤回删除或彻底删除。') })
  else openVoucher(id)
}
