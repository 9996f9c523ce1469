/*
 * Checks which days a declaration covers and which message refuses a bad one. Each accepted input
 * goes through the period resolver and then the file-name builder, so that one string shows the
 * period's wording and both of its dates.
 */
import { expect, test } from 'vitest'
import { resolveNpoTaxTemplatePeriod } from './declarationPeriod.ts'
import { buildNpoTaxTemplateFileName } from './taxTemplatePaths.ts'

test.each([
  [{ declarationType: 'monthly', year: 2024, month: 2, quarter: 9 }, '2024年2月_2024-02-01_2024-02-29'],
  [{ declarationType: 'monthly', year: 1900, month: 2 }, '1900年2月_1900-02-01_1900-02-28'],
  [{ declarationType: 'quarterly', year: 2024, quarter: 4 }, '2024年第4季度_2024-10-01_2024-12-31'],
  [{ declarationType: 'annual', year: 2024, month: 13 }, '2024年年报_2024-01-01_2024-12-31'],
])('%j names its file after its days', (input, days) => {
  // The name is trimmed first, then the slash, the colon and the tab each become an underscore.
  const name = buildNpoTaxTemplateFileName(' A/B:协\t会 ', resolveNpoTaxTemplatePeriod(input))
  expect(name).toBe(`A_B_协_会_税务模板_${days}.xlsx`)
})

// The first case has two faults and so fixes the order of the checks: the year is refused before
// the type.
test.each([
  [{ declarationType: 'weekly', year: 1899 }, '申报年度不合法'],
  [{ declarationType: 'annual', year: 10000 }, '申报年度不合法'],
  [{ declarationType: 'annual', year: 2024.5 }, '申报年度不合法'],
  [{ declarationType: 'monthly', year: 2024, month: 13 }, '月报需要指定 1-12 的月份'],
  [{ declarationType: 'quarterly', year: 2024, month: 3 }, '季报需要指定 1-4 的季度'],
  [{ declarationType: 'weekly', year: 2024 }, '申报类型不合法'],
])('%j is refused', (input, message) => {
  expect(() => resolveNpoTaxTemplatePeriod(input)).toThrow(message)
})
