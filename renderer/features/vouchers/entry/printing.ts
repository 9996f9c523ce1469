/*
 * Opens the print dialog for a saved voucher and, once confirmed, sends that voucher's id with the
 * chosen layout to the preview.
 */
import { bad, good } from '../../../ui/index.ts'
import { previewVouchers } from '../print/voucherPreview.ts'
import type { EntryScreen } from './entryScreen.ts'

const NOT_SAVED = '请先保存当前凭证后再打印'

/** 打印: what is printed is the voucher as it is stored. */
export function handleOpenPrintDialog({ store }: EntryScreen): void {
  const { loadedVoucher, loadingVoucher } = store.getState()
  if (loadingVoucher) return
  // Opening the dialog also clears an older message.
  store.setState(loadedVoucher ? { message: null, printDialogOpen: true } : { message: bad(NOT_SAVED) })
}

/** The dialog stays open until the preview has opened. */
export async function handleConfirmPrint({ ledgerId, store }: EntryScreen): Promise<void> {
  const { loadedVoucher, printSubmitting, voucherPrintLayout, voucherPrintDoubleGapPx } = store.getState()
  // A second click while the preview is being prepared does nothing.
  if (printSubmitting) return
  if (ledgerId === null || !loadedVoucher) return store.setState({ message: bad(NOT_SAVED) })
  store.setState({ printSubmitting: true })
  const error = await previewVouchers(
    { ledgerId, voucherIds: [loadedVoucher.id] },
    { layout: voucherPrintLayout, gap: voucherPrintDoubleGapPx },
  )
  // Null means success. Both outcomes release the dialog for another try, but a failure leaves it
  // open beside the error.
  store.setState(
    error === null
      ? { printSubmitting: false, printDialogOpen: false, message: good('已打开凭证打印预览') }
      : { printSubmitting: false, message: bad(error) },
  )
}
