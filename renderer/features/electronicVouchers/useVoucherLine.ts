import { useMemo, useState } from 'react'
import type { ElectronicVoucherListRow } from '../../../shared/contracts/requests/electronicVoucher.ts'
import type { VoucherSummaryRow } from '../../../shared/contracts/requests/voucher.ts'
import { isPositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { amountText } from '../../../shared/money.ts'
import { toVoucherLabel } from '../../../shared/vouchers/voucherLabel.ts'
import { POSTED, STATUS_TEXT } from '../../../shared/vouchers/voucherStatus.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useIsTabShown } from '../../state/requests/useLoadWhenShown.ts'
import { readVoucherId } from './recordInputs.ts'

interface VoucherLine {
  text: string
  isWarning: boolean
}

/** Names the voucher to which a record is linked, or else the one to which the typed id would link it. */
export function useVoucherLine(
  ledgerId: number,
  record: ElectronicVoucherListRow,
  typedId: string,
): VoucherLine {
  const voucherId = record.linked_voucher_id ?? readVoucherId(typedId)
  const [failure, setFailure] = useState('')
  const isShown = useIsTabShown()
  // Asked anew with every read of the records and every return to the tab: the voucher may have been posted, changed
  // or exchanged meanwhile.
  const question = useMemo(
    () => (isPositiveInteger(voucherId) ? { voucherId, record, isShown } : null),
    [voucherId, record, isShown],
  )
  const { answer, isLoading } = useLatestAnswer({
    question,
    ask: (asked) => bridge.api.voucher.list({ ledgerId, voucherId: asked.voucherId, status: 'all' }),
    onFailure: (error) => setFailure(failureText(error, '请刷新后重试')),
  })

  if (voucherId === null) return warn(typedId && 'ID 只能由数字组成，不含空格')
  if (!question) return warnOfNone(typedId)
  if (isLoading) return { text: `正在查找 ID ${voucherId}…`, isWarning: false }
  if (!answer) return warn(`未能查询 ID ${voucherId}：${failure}`)
  const [voucher] = answer
  return voucher ? describeVoucher(voucher, record.linked_voucher_id !== null) : warnOfNone(voucherId)
}

function describeVoucher(voucher: VoucherSummaryRow, isLinked: boolean): VoucherLine {
  const facts = [
    voucher.voucher_date,
    toVoucherLabel(voucher.voucher_word, voucher.voucher_number),
    voucher.first_summary || '无摘要',
    `${amountText(voucher.total_debit)} 元`,
  ]
  const text = `ID ${voucher.id}：${facts.join('，')}`
  if (voucher.status === POSTED) return { text, isWarning: false }
  // A voucher that was saved from the draft is linked before it is posted.
  return warn(`${text}（${STATUS_TEXT[voucher.status]}${isLinked ? '' : '，不能关联'}）`)
}

function warnOfNone(voucherId: number | string): VoucherLine {
  return warn(`本账套没有 ID 为 ${voucherId} 的凭证`)
}

function warn(text: string): VoucherLine {
  return { text, isWarning: true }
}
