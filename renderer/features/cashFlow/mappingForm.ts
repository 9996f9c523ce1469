/*
 * Turns a stored rule into the form the dialog edits, tells whether a form can be sent and whether
 * two forms differ.
 */
import type { CashFlowDirection, CashFlowMappingRow } from '../../../shared/contracts/requests/cashFlow.ts'

/** A rule as the dialog holds it. */
export interface CashFlowMappingForm {
  subjectCode: string
  counterpartSubjectCode: string
  entryDirection: CashFlowDirection
  /** Null while none is chosen. */
  cashFlowItemId: number | null
}

/** A form in which everything is chosen. */
export type CompleteMappingForm = CashFlowMappingForm & { cashFlowItemId: number }

/**
 * The direction starts with a real value and has no empty state, which is why `isComplete` does
 * not check it.
 */
export const EMPTY_FORM: CashFlowMappingForm = {
  subjectCode: '',
  counterpartSubjectCode: '',
  entryDirection: 'outflow',
  cashFlowItemId: null,
}

/**
 * Returns a new object on each call, as needed to tell one opening of the dialog from the next.
 * The rule's id is not part of the form.
 */
export function toForm(rule: CashFlowMappingRow): CashFlowMappingForm {
  return {
    subjectCode: rule.subject_code,
    counterpartSubjectCode: rule.counterpart_subject_code,
    entryDirection: rule.entry_direction,
    cashFlowItemId: rule.cash_flow_item_id,
  }
}

export function isComplete(form: CashFlowMappingForm): form is CompleteMappingForm {
  return form.subjectCode !== '' && form.counterpartSubjectCode !== '' && form.cashFlowItemId !== null
}

/**
 * The keys come from `EMPTY_FORM`, so a field missing there would not be compared. Strict equality
 * is enough because the values are strings, numbers or null.
 */
export function isSameForm(form: CashFlowMappingForm, other: CashFlowMappingForm): boolean {
  return (Object.keys(EMPTY_FORM) as (keyof CashFlowMappingForm)[]).every((key) => form[key] === other[key])
}
