/*
 * Checks how the choices on the form become a request, and in which order a request is refused.
 * Both tables start from the form made for 2025-06 and change only what the row names.
 */
import { expect, test } from 'vitest'
import type { ReportType } from '../../../shared/contracts/statement.ts'
import {
  createGenerationForm,
  type GenerationForm,
  type GenerationPlace,
  planGeneration,
} from './generationForm.ts'

// The first row leaves a start month of 2026-01 on a balance sheet, which must be ignored, and an
// empty month, which becomes 2025-06. The equity statement starts in January without being asked.
test.each<[ReportType, Partial<GenerationForm>, object]>([
  ['balance_sheet', { month: '', startPeriod: '2026-01' }, { month: '2025-06' }],
  ['income_statement', {}, { startPeriod: '2025-06', endPeriod: '2025-06' }],
  ['balance_sheet', { includeUnposted: true }, { month: '2025-06', includeUnpostedVouchers: true }],
  ['equity_statement', {}, { startPeriod: '2025-01', endPeriod: '2025-06' }],
  [
    'equity_statement',
    { startPeriod: '', endPeriod: '2025-03' },
    { startPeriod: '2025-06', endPeriod: '2025-03' },
  ],
])('%s with %j asks for %j', (reportType, chosen, asked) => {
  const form = { ...createGenerationForm(reportType, '2025-06'), ...chosen }
  expect(planGeneration(form, { reportType, ledgerId: 1, period: '2025-06' }, true)).toEqual({
    ledgerId: 1,
    reportType,
    includeUnpostedVouchers: false,
    ...asked,
  })
})

test.each<[Partial<GenerationPlace>, boolean, string]>([
  [{ reportType: null, ledgerId: undefined }, false, '报表类型未识别'],
  [{ ledgerId: undefined, period: '' }, false, '请先选择账套'],
  [{ period: '' }, false, '请先选择会计期间'],
  [{}, false, '浏览器预览模式不支持生成报表'],
  [{}, true, '起始月份不能晚于结束月份'],
])('%j is refused', (changed, isDesktop, refusal) => {
  const place = { reportType: 'income_statement', ledgerId: 1, period: '2025-06', ...changed } as const
  // The end lies before the start in every row, so each earlier refusal also proves that its check
  // runs before the one on the range.
  const form = { ...createGenerationForm(place.reportType, '2025-06'), endPeriod: '2025-03' }
  expect(planGeneration(form, place, isDesktop)).toBe(refusal)
})
