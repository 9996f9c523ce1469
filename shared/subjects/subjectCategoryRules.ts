import type { SubjectCategory } from '../accountingStandards.ts'

/** The present-day category of a subject in older non-profit books, which used the enterprise categories. */
export function normalizeSubjectCategoryForLedger(
  standardType: string,
  category: string,
  balanceDirection?: number | null,
): string {
  if (standardType !== 'npo') return category
  if (category === 'equity') return 'net_assets'
  if (category === 'profit_loss') return balanceDirection === -1 ? 'income' : 'expense'
  return category
}

/** The categories whose balances the carry-forward closes: for new data, without those of older books. */
export function getCarryForwardSourceCategories(standardType: string): SubjectCategory[] {
  return standardType === 'npo' ? ['income', 'expense'] : ['profit_loss']
}

/** Whether the carry-forward closes a stored subject; older non-profit books count too. */
export function isCarryForwardSourceCategory(standardType: string, category: string): boolean {
  return category === 'profit_loss' || (standardType === 'npo' && ['income', 'expense'].includes(category))
}

/** The categories into which the carry-forward closes: for new data, without those of older books. */
export function getCarryForwardTargetCategories(standardType: string): SubjectCategory[] {
  return standardType === 'npo' ? ['net_assets'] : ['equity']
}

/** Whether a stored subject can take a carry-forward; older non-profit books count too. */
export function isCarryForwardTargetCategory(standardType: string, category: string): boolean {
  return category === 'equity' || (standardType === 'npo' && category === 'net_assets')
}
