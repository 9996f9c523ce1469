/*
 * Builds the texts around a period close: the question before it, the message after it and the
 * warning about vouchers that are frozen with the month. The functions only turn values into
 * strings and read nothing themselves. Parts that do not apply come back as empty lists, so
 * spreading them leaves no blank paragraph.
 */
import type { PendingVoucher, PeriodStatusSummary } from '../../../../shared/contracts/periodStatus.ts'
import type { PeriodCloseResult } from '../../../../shared/contracts/requests/period.ts'
import { amountText } from '../../../../shared/money.ts'
import { describeCoded } from '../../../state/subjects/describeCoded.ts'
import type { LooseEnds } from './looseEnds.ts'
import type { UncarriedAmount } from './uncarriedAmounts.ts'

export function isYearEnd(period: string): boolean {
  return /^\d{4}-12$/.test(period)
}

export function buildCloseQuestion(
  period: string,
  looseEnds: LooseEnds | null,
  typedJanuary: string | null,
): string {
  const question = isYearEnd(period)
    ? '当前为年末结账，系统将自动结转上一年年末数至下一年期初数。是否继续？'
    : '确认结账当前期间？'
  // The question itself comes last, below whatever there is to warn about, with an empty line
  // between the paragraphs.
  return [
    ...(looseEnds ? describeLooseEnds(looseEnds) : []),
    ...(typedJanuary ? [`${typedJanuary} 的期初余额有手工录入的金额，结账后将被年末数替换。`] : []),
    question,
  ].join('\n\n')
}

function describeLooseEnds({ uncarried, unpostedCount }: LooseEnds): string[] {
  const heading = `损益尚未结平，以下 ${uncarried.length} 个科目仍有本期已记账金额：`
  return [
    ...(uncarried.length > 0 ? [[heading, ...uncarried.map(describeUncarried)].join('\n')] : []),
    ...(unpostedCount > 0 ? [`本期还有 ${unpostedCount} 张凭证尚未记账。`] : []),
  ]
}

function describeUncarried({ netCents, ...subject }: UncarriedAmount): string {
  // The sign picks the side and the amount is shown without it: -120000 cents reads 贷方 1,200.00.
  // Zero would read as 贷方, but listUncarriedAmounts filters it out.
  return `${describeCoded(subject)}：${netCents > 0 ? '借方' : '贷方'} ${amountText(Math.abs(netCents))}`
}

export function buildClosedMessage({ carriedForward, nextPeriod, carriedCount }: PeriodCloseResult): string {
  return carriedForward ? `结账完成，已结转至 ${nextPeriod}（共 ${carriedCount} 条）` : '结账完成'
}

/** Vouchers that still wait do not hold up a close: it is said afterwards that they are frozen too. */
export function buildPendingVoucherMessage(status: PeriodStatusSummary | null): string | null {
  // A status that has not been loaded counts as not closed.
  if (status?.is_closed !== 1) return null
  const sections = [
    ...toSection('未审核凭证：', status.pending_audit_vouchers),
    ...toSection('已审核未记账凭证：', status.pending_bookkeep_vouchers),
  ]
  if (sections.length === 0) return null
  return `当前期间存在${sections.join('；')}。如需继续编辑这些凭证，必须先反结账。`
}

function toSection(heading: string, vouchers: readonly PendingVoucher[]): string[] {
  return vouchers.length > 0 ? [heading + vouchers.map((voucher) => voucher.voucher_label).join('、')] : []
}
