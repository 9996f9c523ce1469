/** What a new ledger receives: its chart, its cash-flow items and rules, and its carry-forward rules. */
export { seedPLCarryForwardRulesForLedger } from './carryForwardSeed.ts'
export { seedCashFlowItemsForLedger, seedCashFlowMappingsForLedger } from './cashFlowSeed.ts'
export { getStandardTemplateSummaries } from './standardTemplates.ts'
export { getStandardSubjects, seedSubjectsForLedger } from './subjectSeed.ts'
