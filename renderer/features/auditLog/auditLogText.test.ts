import { expect, test } from 'vitest'
import { detailsSummary, formatTime } from './auditLogText.ts'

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

test('stored times are shown where the user sits; without a zone they are in UTC', () => {
  const shown = new Date('2026-03-07T16:05:09Z').toLocaleString('zh-CN', { hourCycle: 'h23' })
  expect(['2026-03-07 16:05:09', '2026-03-07T16:05:09.000Z', 'once'].map(formatTime)).toEqual([
    shown,
    shown,
    'once',
  ])
})
