import type { SubjectCategory } from '../../../shared/accountingStandards.ts'

/** A row of a built-in chart; its fields are the columns of `subjects` that they fill. */
export interface StandardSubjectDefinition {
  code: string
  name: string
  category: SubjectCategory
  /** 1 debit, -1 credit. */
  balance_direction: 1 | -1
  is_cash_flow?: boolean
  has_auxiliary?: boolean
  parent_code?: string
  /** When absent, the level is 2 below a parent and 1 otherwise. */
  level?: number
  /** Users may neither rename nor delete a system subject; every row is one unless it says false. */
  is_system?: boolean
}
