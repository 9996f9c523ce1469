import type { VoucherStatus } from '../contracts/requests/voucher.ts'

export const STATUS_TEXT: Record<VoucherStatus, string> = {
  0: '未审核',
  1: '已审核',
  2: '已记账',
  3: '已删除',
}
