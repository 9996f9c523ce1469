import type { StandardType, SubjectCategory } from '../accountingStandards.ts'

/** A built-in accounting standard and the size of its chart. */
export interface StandardTemplateSummary {
  standardType: StandardType
  name: string
  subjectCount: number
  topLevelCount: number
  hasRestrictedSubAccounts: boolean
}

/** A top-level subject that a template adds to the chart, or with which it replaces one of the chart. */
export interface SubjectTemplateEntry {
  /** Four digits. */
  code: string
  name: string
  category: SubjectCategory
  /** 1 debit, -1 credit. */
  balanceDirection: 1 | -1
  isCashFlow: boolean
  /** Only enabled entries reach a ledger. */
  enabled: boolean
  /** The position in code order, from 1. */
  sortOrder: number
  /** The subject that takes the balance at period end: set exactly for the categories that are closed then. */
  carryForwardTargetCode: string | null
  note: string | null
}

/** The template that every new ledger of a standard receives on top of the chart. */
export interface CustomTopLevelSubjectTemplate {
  standardType: StandardType
  templateName: string
  templateDescription: string | null
  /** ISO 8601 in UTC; null when nothing is stored. */
  updatedAt: string | null
  entryCount: number
  entries: SubjectTemplateEntry[]
}

/** A template that stands by itself: no ledger is made from it. */
export interface IndependentCustomSubjectTemplate {
  id: string
  baseStandardType: StandardType
  templateName: string
  templateDescription: string | null
  updatedAt: string
  entryCount: number
  entries: SubjectTemplateEntry[]
}

/** A top-level subject of a built-in chart, as the template screens show it. */
export interface TopLevelSubjectReference {
  code: string
  name: string
  category: SubjectCategory
  balanceDirection: 1 | -1
  categoryLabel: string
  isCashFlow: boolean
}
