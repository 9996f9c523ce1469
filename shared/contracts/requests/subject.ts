import type { SubjectCategory } from '../../accountingStandards.ts'
import type { AuxiliaryCategory } from '../../subjects/auxiliaryCategories.ts'
import type { LegacyIpcResult } from '../reply.ts'
import type { AuxiliaryItemRow } from './auxiliary.ts'

/** A subject as it is stored, with its auxiliary set-up. */
export interface SubjectRow {
  id: number
  ledger_id: number
  /** Unique within the ledger. */
  code: string
  name: string
  parent_code: string | null
  category: SubjectCategory
  /** 1 debit, -1 credit. */
  balance_direction: number
  has_auxiliary: number
  /** 1 for a cash subject, whose entries carry cash-flow items. */
  is_cash_flow: number
  /** 1 at the top. */
  level: number
  /** 1 for subjects of the standard's chart: they can be neither renamed nor deleted. */
  is_system: number
  created_at: string
  /** In the order of their keys. */
  auxiliary_categories: AuxiliaryCategory[]
  /** The items of the category `custom` that the subject uses. */
  auxiliary_custom_items: AuxiliaryItemRow[]
}

export type SubjectSearchRow = Pick<
  SubjectRow,
  'id' | 'ledger_id' | 'code' | 'name' | 'category' | 'balance_direction' | 'is_cash_flow'
>

/** Category and direction come from the parent. */
export interface CreateSubjectPayload {
  ledgerId: number
  parentCode: string | null
  /** Begins with the parent's code. */
  code: string
  name: string
  auxiliaryCategories?: AuxiliaryCategory[]
  /** At least one when `custom` is among the categories; ignored otherwise. */
  customAuxiliaryItemIds?: number[]
  /** Below a cash subject there are cash subjects only. */
  isCashFlow?: boolean
}

/** What is absent stays as it is. The custom items count only together with the categories. */
export interface UpdateSubjectPayload {
  subjectId: number
  name?: string
  auxiliaryCategories?: AuxiliaryCategory[]
  customAuxiliaryItemIds?: number[]
  isCashFlow?: boolean
}

export interface SubjectRequests {
  /** In the order of their codes, as text: a subject stands before those below it. */
  list(ledgerId: number): Promise<SubjectRow[]>
  /** At most 20 subjects that take postings. */
  search(ledgerId: number, keyword: string): Promise<SubjectSearchRow[]>
  create(subject: CreateSubjectPayload): Promise<LegacyIpcResult>
  update(changes: UpdateSubjectPayload): Promise<LegacyIpcResult>
  delete(subjectId: number): Promise<LegacyIpcResult>
}
