import { expect, test } from 'vitest'
import { detailsSummary } from './auditLogText.ts'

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
