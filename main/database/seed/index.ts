/** What a new ledger receives: its chart, its cash-flow items and rules, and its carry-forward rules. */
export { seedPLCarryForwardRulesForLedger } from './carryForwardSeed.ts'
export { DEFAULT_CASH_FLOW_ITEMS } from './cashFlowItems.ts'
export {
  ENTERPRISE_CASH_FLOW_MAPPINGS,
  ENTERPRISE_CASH_SUBJECT_CODES,
  expandCashFlowMappingBlueprints,
  getCashFlowMappingTemplates,
  NPO_CASH_FLOW_MAPPINGS,
  NPO_CASH_SUBJECT_CODES,
} from './cashFlowMappings.ts'
export { seedCashFlowItemsForLedger, seedCashFlowMappingsForLedger } from './cashFlowSeed.ts'
export { ENTERPRISE_SUBJECTS } from './enterpriseSubjects.ts'
export { NPO_SUBJECTS } from './npoSubjects.ts'
export { getStandardTemplateSummaries } from './standardTemplates.ts'
export { getStandardSubjects, seedSubjectsForLedger } from './subjectSeed.ts'
