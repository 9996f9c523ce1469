/*
 * Checks that the warning about waiting vouchers appears only for a closed month, and that a group
 * without vouchers drops out together with its heading.
 */
import { expect, test } from 'vitest'
import { buildPendingVoucherMessage } from './closeTexts.ts'

const ADVICE = '。如需继续编辑这些凭证，必须先反结账。'

// The last two rows give null for different reasons: nothing waits, or the month is still open.
test.each([
  [
    1,
    ['记-0003', '记-0004'],
    ['转-0001'],
    `当前期间存在未审核凭证：记-0003、记-0004；已审核未记账凭证：转-0001${ADVICE}`,
  ],
  [1, [], ['转-0001'], `当前期间存在已审核未记账凭证：转-0001${ADVICE}`],
  [1, [], [], null],
  [0, ['记-0003'], [], null],
])('closed %i, unaudited %j, unposted %j: the warning is %s', (is_closed, unaudited, unposted, warning) => {
  const toVouchers = (labels: string[], status: 0 | 1) =>
    labels.map((voucher_label, id) => ({ id, voucher_number: id, voucher_word: '', status, voucher_label }))
  const status = {
    period: '2026-01',
    is_closed,
    closed_at: null,
    pending_audit_vouchers: toVouchers(unaudited, 0),
    pending_bookkeep_vouchers: toVouchers(unposted, 1),
  }
  expect(buildPendingVoucherMessage(status)).toBe(warning)
})
