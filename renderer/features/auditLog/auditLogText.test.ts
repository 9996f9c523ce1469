/*
 * Checks the short texts made from a log row: the summary of its JSON details and its target.
 */
import { expect, test } from 'vitest'
import type { AuditLogRow } from '../../../shared/contracts/requests/auditLog.ts'
import { describeTarget, detailsSummary } from './auditLogText.ts'

// Unreadable JSON reads like empty details, a count of 0 is still shown, and an unknown
// compensation appears as it is.
test.each([
  ['{}', '—'],
  ['not JSON', '—'],
  [
    '{"period":"2026-01","rowCount":0,"entryCount":2,"currentCompletedSteps":[]}',
    '期间：2026-01；记录：0 条；分录：2 条',
  ],
  [
    '{"errorCode":"DISK_FULL","compensation":"completed","currentCompletedSteps":["files_staged","files_published"]}',
    '错误：DISK_FULL；补偿完成；当前已完成步骤：files_staged、files_published',
  ],
  ['{"compensation":"later"}', 'later'],
])('%s reads %s', (details, summary) => {
  expect(detailsSummary(details)).toBe(summary)
})

// The prefix takes 8 characters and 24 ids of 8 take 192, which fills the limit of 200 before the
// ellipsis.
test.each([
  [null, null, '—'],
  ['voucher', '7,8', 'voucher：7,8'],
  ['voucher', '1234567,'.repeat(20_000), `voucher：${'1234567,'.repeat(24)}…`],
])('a target %s shows its first ids', (target_type, target_id, shown) => {
  expect(describeTarget({ target_type, target_id } as AuditLogRow)).toBe(shown)
})
