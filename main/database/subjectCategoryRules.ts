// Screens and books judge categories by the same rules, so the rules themselves stand in shared/.
export {
  ALL_SUBJECT_CATEGORIES,
  getCarryForwardSourceCategories,
  getCarryForwardTargetCategories,
  isCarryForwardSourceCategory,
  isCarryForwardTargetCategory,
  normalizeSubjectCategoryForLedger,
} from '../../shared/accountingStandards.ts'
