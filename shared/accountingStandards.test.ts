/*
 * Checks labels by standard, and that `constructor`, a name which objects inherit, comes back as
 * plain text.
 */
import { expect, test } from 'vitest'
import { getSubjectCategoryLabel } from './accountingStandards.ts'

test.each([
  ['npo', 'equity', '净资产类'],
  ['enterprise', 'equity', '所有者权益类'],
  ['npo', 'profit_loss', '损益类'],
  ['enterprise', 'constructor', 'constructor'],
])('%s %s is shown as %s', (standardType, category, label) => {
  expect(getSubjectCategoryLabel(standardType, category)).toBe(label)
})
