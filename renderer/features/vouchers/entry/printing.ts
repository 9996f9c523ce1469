import { bridge } from '../../../state/bridge.ts'
import { prepareAndOpenPrintPreview } from '../../../ui/printPreview.ts'
import { describeError, type EntryScreen, failure, success } from './entryScreen.ts'

const NOT_SAVED = '请先保存当前凭证后再打印'

/** 打印: what is printed is the voucher as it is stored. */
export function handleOpenPrintDialog({ store }: EntryScreen): void {
  const { loadedVoucher, loadingVoucher } = store.getState()
  if (loadingVoucher) return
  store.setState(loadedVoucher ? { message: null, printDialogOpen: true } : { message: failure(NOT_SAVED) })
}

/** Remembers the layout for the next time and opens the preview. */
export async function handleConfirmPrint({ ledgerId, store, begin }: EntryScreen): Promise<void> {
  const {
    loadedVoucher,
    voucherPrintLayout: layout,
    voucherPrintDoubleGapPx,
    printSubmitting,
  } = store.getState()
  if (printSubmitting) return
  if (ledgerId === null || !loadedVoucher) return store.setState({ message: failure(NOT_SAVED) })
  const doubleGapPx = layout === 'double' ? readGap(voucherPrintDoubleGapPx) : 24
  if (doubleGapPx === null) {
    return store.setState({ message: failure('两联上下间距需为 0 到 500 之间的数字') })
  }
  const isWanted = begin('print')
  store.setState({ printSubmitting: true })
  try {
    await bridge.api.settings.setPreferences({
      voucher_print_layout: layout,
      voucher_print_double_gap: String(doubleGapPx),
    })
    if (!isWanted()) return
    const voucherIds = [loadedVoucher.id]
    const reply = await prepareAndOpenPrintPreview({
      type: 'voucher',
      ledgerId,
      voucherIds,
      layout,
      doubleGapPx,
    })
    store.setState(
      reply.success
        ? { printDialogOpen: false, message: success('已打开凭证打印预览') }
        : { message: failure(reply.error || '打开打印预览失败') },
    )
  } catch (error) {
    store.setState({ message: describeError(error, '打开打印预览失败') })
  } finally {
    store.setState({ printSubmitting: false })
  }
}

/** Pixels from 0 to 500; an empty text is 0, and null is none of them. */
export function readGap(text: string): number | null {
  const gap = Number(text)
  return gap >= 0 && gap <= 500 ? gap : null
}
