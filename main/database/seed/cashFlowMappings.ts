/*
 * Works out, once when the module loads, which cash-flow item a movement between a cash subject
 * and its counterpart belongs to. The cash subjects come from the built-in charts, the
 * counterparts, directions and items from the shared blueprints, and callers share the finished
 * lists.
 */
import type { CashFlowDirection } from '../../../shared/contracts/requests/cashFlow.ts'
import {
  type CashFlowMappingBlueprint,
  getCashFlowBlueprints,
} from '../../../shared/subjects/cashFlowBlueprints.ts'
import { ENTERPRISE_SUBJECTS } from './enterpriseSubjects.ts'
import { NPO_SUBJECTS } from './npoSubjects.ts'
import type { StandardSubjectDefinition } from './standardSubject.ts'

interface CashFlowMappingTemplate {
  subjectCode: string
  counterpartSubjectCode: string
  entryDirection: CashFlowDirection
  cashFlowItemCode: string
}

const ENTERPRISE_CASH_SUBJECT_CODES = listCashSubjectCodes(ENTERPRISE_SUBJECTS)
const NPO_CASH_SUBJECT_CODES = listCashSubjectCodes(NPO_SUBJECTS)

const ENTERPRISE_CASH_FLOW_MAPPINGS = expandCashFlowMappingBlueprints(
  ENTERPRISE_CASH_SUBJECT_CODES,
  getCashFlowBlueprints('enterprise'),
)

const NPO_CASH_FLOW_MAPPINGS = expandCashFlowMappingBlueprints(
  NPO_CASH_SUBJECT_CODES,
  getCashFlowBlueprints('npo'),
)

/**
 * Any standard other than 'npo' gets the enterprise rules.
 */
export function getCashFlowMappingTemplates(standardType: string): readonly CashFlowMappingTemplate[] {
  return standardType === 'npo' ? NPO_CASH_FLOW_MAPPINGS : ENTERPRISE_CASH_FLOW_MAPPINGS
}

/**
 * Blueprints keep their order within each cash subject. Where two name the same counterpart and
 * direction, seeding keeps the first it can insert. A blueprint with 2 counterparts gives 6 rules
 * for 3 cash subjects.
 */
function expandCashFlowMappingBlueprints(
  cashSubjectCodes: readonly string[],
  blueprints: readonly CashFlowMappingBlueprint[],
): CashFlowMappingTemplate[] {
  return cashSubjectCodes.flatMap((subjectCode) =>
    blueprints.flatMap(({ counterpartSubjectCodes, entryDirection, cashFlowItemCode }) =>
      counterpartSubjectCodes.map((counterpartSubjectCode) => ({
        subjectCode,
        counterpartSubjectCode,
        entryDirection,
        cashFlowItemCode,
      })),
    ),
  )
}

function listCashSubjectCodes(subjects: readonly StandardSubjectDefinition[]): string[] {
  return subjects.filter((subject) => subject.is_cash_flow).map((subject) => subject.code)
}
