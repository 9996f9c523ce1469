/*
 * Adds detail subjects to a ledger's chart and changes existing ones. Both paths read and check
 * first, with the auxiliary setup planned before the transaction, and then write the subject row
 * and what depends on it together. The cash-flow flag runs down the tree: a parent that has it
 * forces it on a new or changed child, and an update that ends with it set passes it on to the
 * subjects below.
 */
import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { normalizeText } from './accountFields.ts'
import { inheritPLCarryForwardRule } from './inheritedCarryForward.ts'
import { toLongerCodePattern } from './leafSubjects.ts'
import { planSubjectAuxiliary, writeSubjectAuxiliary } from './subjectAuxiliary.ts'
import { findSubject, loadSubject, type StoredSubject } from './subjectChart.ts'

export interface NewSubject {
  ledgerId: number
  parentCode: string | null
  code: string
  name: string
  auxiliaryCategories: string[]
  customAuxiliaryItemIds?: number[]
  isCashFlow: boolean
}

/**
 * Adds a subject below another one. Subjects at the top come from the standard's chart and its template alone.
 * The parent keeps its entries, opening balances and rules, though it takes no new postings.
 */
export function createSubject(db: DatabaseSync, input: NewSubject): number {
  const { ledgerId, parentCode } = input
  const { standard_type } = loadLedger(db, ledgerId)
  if (!parentCode) throw new Error('新建科目必须选择上级科目')
  const parent = findSubject(db, ledgerId, parentCode)
  if (!parent) throw new Error('上级科目不存在')
  const code = normalizeText(input.code, '科目编码')
  const name = normalizeText(input.name, '科目名称')
  const auxiliary = planSubjectAuxiliary(
    db,
    ledgerId,
    input.auxiliaryCategories,
    input.customAuxiliaryItemIds,
  )
  // The parent's flag wins over the input: below a cash-flow parent, false still stores 1.
  const isCashFlow = shouldForceCashFlowFromParent(parent) || input.isCashFlow
  // Below 1002, the code 100201 passes, while 1003 and 1002 itself are refused. The prefix matters
  // because descendants and inherited rules are found by code.
  if (!code.startsWith(parent.code) || code === parent.code) {
    throw new Error('明细科目编码必须以上级科目编码开头')
  }
  return nestedTransaction(db, () => {
    const { lastInsertRowid } = db
      .prepare(
        `INSERT INTO subjects
           (ledger_id, code, name, parent_code, category, balance_direction, has_auxiliary, is_cash_flow, level, is_system)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, 0)`,
      )
      .run(
        ledgerId,
        code,
        name,
        parent.code,
        parent.category,
        parent.balance_direction,
        Number(auxiliary.categories.length > 0),
        Number(isCashFlow),
        parent.level + 1,
      )
    // Adds a closing rule only if the parent has a target, or if the rules below it agree on one;
    // otherwise the new subject gets none.
    inheritPLCarryForwardRule(db, standard_type, parent, code)
    const subjectId = Number(lastInsertRowid)
    writeSubjectAuxiliary(db, subjectId, auxiliary)
    return subjectId
  })
}

/** What is absent stays as it is. The custom items count only together with the categories. */
export interface SubjectChanges {
  subjectId: number
  name?: string
  auxiliaryCategories?: string[]
  customAuxiliaryItemIds?: number[]
  isCashFlow?: boolean
}

/**
 * Settles the final values before writing, taking what is absent from the stored row. Code, parent
 * and category cannot be changed here.
 */
export function updateSubject(db: DatabaseSync, changes: SubjectChanges): void {
  const subject = loadSubject(db, changes.subjectId)
  const { id, ledger_id: ledgerId, parent_code: parentCode } = subject
  const name = changes.name === undefined ? subject.name : normalizeText(changes.name, '科目名称')
  const parent = parentCode ? findSubject(db, ledgerId, parentCode) : undefined
  // Compares the trimmed name, so sending a system subject's own name back is no change and
  // passes.
  if (subject.is_system === 1 && name !== subject.name) throw new Error('系统科目不允许修改名称')
  // An empty list is still a change and sets has_auxiliary to 0; only an absent one skips the
  // planning and keeps the stored setup.
  const auxiliary =
    changes.auxiliaryCategories &&
    planSubjectAuxiliary(db, ledgerId, changes.auxiliaryCategories, changes.customAuxiliaryItemIds)
  // The parent comes first, then the request, then the stored flag. With a flagged parent, a
  // request for false ends as true.
  const isCashFlow =
    shouldForceCashFlowFromParent(parent) || (changes.isCashFlow ?? subject.is_cash_flow === 1)
  nestedTransaction(db, () => {
    db.prepare('UPDATE subjects SET name = ?, has_auxiliary = ?, is_cash_flow = ? WHERE id = ?').run(
      name,
      auxiliary ? Number(auxiliary.categories.length > 0) : subject.has_auxiliary,
      Number(isCashFlow),
      id,
    )
    if (auxiliary) writeSubjectAuxiliary(db, id, auxiliary)
    // Runs whenever the flag ends up set, even if it was set before, so descendants that lack it
    // are caught up as well.
    if (isCashFlow) markDescendantSubjectsAsCashFlow(db, subject)
  })
}

function shouldForceCashFlowFromParent(parent: StoredSubject | undefined): boolean {
  return parent?.is_cash_flow === 1
}

/** Only ever sets the flag: a subject that loses it leaves those below as they are. */
function markDescendantSubjectsAsCashFlow(db: DatabaseSync, { ledger_id, code }: StoredSubject): void {
  // Matches on the code and not on parent_code, so a single statement reaches deeper levels too.
  db.prepare("UPDATE subjects SET is_cash_flow = 1 WHERE ledger_id = ? AND code LIKE ? ESCAPE '\\'").run(
    ledger_id,
    toLongerCodePattern(code),
  )
}
