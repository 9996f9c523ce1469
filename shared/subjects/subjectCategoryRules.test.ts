/*
 * Pins down which subject categories the carry-forward closes and which receive the result, for
 * both standards. Checks on stored subjects accept the older non-profit categories, while the
 * lists for new data leave them out.
 */
import { expect, test } from 'vitest'
import {
  getCarryForwardSourceCategories,
  getCarryForwardTargetCategories,
  isCarryForwardSourceCategory,
  isCarryForwardTargetCategory,
  normalizeSubjectCategoryForLedger,
} from './subjectCategoryRules.ts'

// Categories match by exact case, so 'Income' is neither source nor target. An empty standard
// follows the enterprise rules.
test.each([
  // standard, category, source, target
  ['npo', 'income', true, false],
  ['npo', 'expense', true, false],
  ['npo', 'profit_loss', true, false],
  ['npo', 'net_assets', false, true],
  ['npo', 'equity', false, true],
  ['npo', 'Income', false, false],
  ['enterprise', 'profit_loss', true, false],
  ['enterprise', 'equity', false, true],
  ['enterprise', 'cost', false, false],
  ['enterprise', 'income', false, false],
  ['enterprise', 'net_assets', false, false],
  ['', 'profit_loss', true, false],
])('%s %s: carried forward %s, carried into %s', (standardType, category, isSource, isTarget) => {
  expect(isCarryForwardSourceCategory(standardType, category)).toBe(isSource)
  expect(isCarryForwardTargetCategory(standardType, category)).toBe(isTarget)
})

test('new non-profit data takes none of the older categories', () => {
  // Unlike the check on stored subjects above, which still accepts 'profit_loss' for 'npo'.
  expect(getCarryForwardSourceCategories('npo')).toEqual(['income', 'expense'])
  expect(getCarryForwardTargetCategories('npo')).toEqual(['net_assets'])
})

// Only -1 turns an old 'profit_loss' into income; 1 and a missing direction both give expense.
// Categories without an older meaning, and all enterprise ones, pass through.
test.each([
  ['npo', 'equity', -1, 'net_assets'],
  ['npo', 'profit_loss', -1, 'income'],
  ['npo', 'profit_loss', 1, 'expense'],
  ['npo', 'profit_loss', undefined, 'expense'],
  ['npo', 'common', 1, 'common'],
  ['enterprise', 'equity', -1, 'equity'],
])('%s %s with direction %s is %s today', (standardType, category, direction, expected) => {
  expect(normalizeSubjectCategoryForLedger(standardType, category, direction)).toBe(expected)
})
