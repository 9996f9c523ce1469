import { failureText } from '../../../state/failures/failureText.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { prepareAndOpenPrintPreview } from '../../../ui/index.ts'
import type { VoucherPrintLayout } from '../VoucherPrintDialog.tsx'

export interface PrintChoice {
  layout: VoucherPrintLayout
  /** Between the two vouchers of a page: pixels, as typed. */
  gap: string
}

const USUAL_GAP_PX = 24

/** How the user printed vouchers last time. */
export function readPrintPreferences(preferences: Partial<Record<string, string>>): PrintChoice {
  return {
    layout: preferences.voucher_print_layout === 'double' ? 'double' : 'single',
    gap: preferences.voucher_print_double_gap || String(USUAL_GAP_PX),
  }
}

/** Remembers the choice for the next time and opens the preview. Answers what went wrong, or null. */
export async function previewVouchers(
  vouchers: { ledgerId: number; voucherIds: readonly number[] },
  { layout, gap }: PrintChoice,
): Promise<string | null> {
  const doubleGapPx = layout === 'double' ? readGap(gap) : USUAL_GAP_PX
  if (doubleGapPx === null) return '两联上下间距需为 0 到 500 之间的数字'
  try {
    await bridge.api.settings.setPreferences({
      voucher_print_layout: layout,
      voucher_print_double_gap: String(doubleGapPx),
    })
    const reply = await prepareAndOpenPrintPreview({ type: 'voucher', ...vouchers, layout, doubleGapPx })
    return reply.success ? null : reply.error || '打开打印预览失败'
  } catch (error) {
    return failureText(error, '打开打印预览失败')
  }
}

/** Pixels from 0 to 500; an empty text is 0, and null is none of them. */
function readGap(text: string): number | null {
  const gap = Number(text)
  return gap >= 0 && gap <= 500 ? gap : null
}
