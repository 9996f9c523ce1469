/*
 * Opens, confirms and closes the dialog for printing the ticked vouchers. Opening checks the
 * ticks; confirming takes ids, layout and gap from the store and hands them to previewVouchers.
 * Until that answers, printSubmitting holds off both a second confirmation and closing.
 */
import { DELETED } from '../../../../shared/vouchers/voucherStatus.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bad, good } from '../../../ui/index.ts'
import { previewVouchers } from '../print/voucherPreview.ts'
import { canOperate, type ListScreen } from './listScreen.ts'
import type { ListState } from './listState.ts'

/** 打印预览: asks how the ticked vouchers are to be laid out. */
export function handleOpenPrintDialog({ store }: ListScreen): void {
  const refusal = checkPrinting(store.getState())
  store.setState(refusal ? { message: bad(refusal) } : { message: null, printDialogOpen: true })
}

function checkPrinting({ allRows, selected }: ListState): string | null {
  if (!canOperate()) return '当前环境不支持打印预览'
  if (selected.length === 0) return '请先勾选至少一张凭证'
  const ticked = new Set(selected)
  // One deleted voucher among the ticks refuses the whole print, even if the others could be
  // printed.
  return allRows.some(({ id, status }) => status === DELETED && ticked.has(id))
    ? '已删除凭证不支持打印，请先取消勾选。'
    : null
}

/** The dialog stays open until the preview has opened. */
export async function handleConfirmPrint({ store }: ListScreen): Promise<void> {
  // Read once before the await, so the number told at the end is that of the vouchers handed over,
  // even if the ticks change meanwhile.
  const { selected: voucherIds, printSubmitting, printLayout: layout, printGap: gap } = store.getState()
  const ledgerId = useLedgerStore.getState().currentLedger?.id
  if (printSubmitting) return
  if (ledgerId === undefined) return store.setState({ message: bad('请先选择账套') })
  store.setState({ printSubmitting: true, message: null })
  const error = await previewVouchers({ ledgerId, voucherIds }, { layout, gap })
  // Reset before the error is looked at, so that after a failure the open dialog can be confirmed
  // again or closed.
  store.setState({ printSubmitting: false })
  if (error !== null) return store.setState({ message: bad(error) })
  const text = voucherIds.length > 1 ? `已打开 ${voucherIds.length} 张凭证的打印预览` : '已打开凭证打印预览'
  store.setState({ printDialogOpen: false, message: good(text) })
}

export function closePrintDialog({ store }: ListScreen): void {
  if (!store.getState().printSubmitting) store.setState({ printDialogOpen: false })
}
