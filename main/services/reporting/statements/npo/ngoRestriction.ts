import type { DatabaseSync } from 'node:sqlite'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'

/** Whether a subject is restricted. Refuses one whose nature is unclear: a guess would misstate the net assets. */
export type NgoRestrictionResolver = (code: string) => boolean

export const UNRESTRICTED_ROOT = '3101'
export const RESTRICTED_ROOT = '3102'
/** Corrections of earlier years, until they are moved into the net assets. */
export const ADJUSTMENT_ROOT = '3201'

const NGO_INCOME_ROOTS = ['4101', '4201', '4301', '4401', '4501', '4601', '4701', '4901']

/** The two digits that follow the root's code tell whether a branch is restricted. */
const IS_RESTRICTED_BRANCH = new Map([
  ['01', false],
  ['02', true],
])

interface Rule {
  fromCode: string
  toCode: string
}

interface AdjustmentSubject {
  code: string
  parentCode: string | null
  isSystem: number
}

/** Takes the carry-forward rules as they are stored; attaching inherited ones would be a write. */
export function createNgoRestrictionResolver(db: DatabaseSync, ledgerId: number): NgoRestrictionResolver {
  const rules = db
    .prepare(
      `SELECT from_subject_code AS fromCode, to_subject_code AS toCode FROM pl_carry_forward_rules
       WHERE ledger_id = ? ORDER BY length(from_subject_code) DESC, id`,
    )
    .all(ledgerId) as unknown as Rule[]
  const subjects = db
    .prepare(
      `SELECT code, parent_code AS parentCode, is_system AS isSystem FROM subjects
       WHERE ledger_id = ? AND substr(code, 1, 4) = ?`,
    )
    .all(ledgerId, ADJUSTMENT_ROOT) as unknown as AdjustmentSubject[]
  const adjustmentSubjects = new Map(subjects.map((subject) => [subject.code, subject]))

  return (code) => {
    const root = getRootCode(code)
    const isIncome = NGO_INCOME_ROOTS.includes(root)
    const byBranch = isIncome ? readBranch(code) : findAdjustmentBranch(code, adjustmentSubjects)
    const rule = rules.find(({ fromCode }) => code.startsWith(fromCode))
    if (rule) return resolveByRule(code, rule, byBranch)
    if (byBranch === undefined && (isIncome || root === ADJUSTMENT_ROOT)) {
      throw new Error(`民非科目 ${code} 缺少明确的限定性质，无法生成报表；请核实科目分类，不要修改已记账凭证`)
    }
    return byBranch ?? false
  }
}

function resolveByRule(code: string, { toCode }: Rule, byBranch: boolean | undefined): boolean {
  const isRestricted = toCode.startsWith(RESTRICTED_ROOT)
  if (!isRestricted && !toCode.startsWith(UNRESTRICTED_ROOT)) {
    throw new Error(`民非科目 ${code} 的结转目标 ${toCode} 无法确定限定性质`)
  }
  if (byBranch === !isRestricted) throw new Error(`民非科目 ${code} 的限定性质分支与结转目标 ${toCode} 冲突`)
  return isRestricted
}

function readBranch(code: string): boolean | undefined {
  return IS_RESTRICTED_BRANCH.get(code.slice(4, 6))
}

/** Older books may hold subjects of their own under the codes of the two branches; only the chart's are trusted. */
function findAdjustmentBranch(
  code: string,
  subjects: ReadonlyMap<string, AdjustmentSubject>,
): boolean | undefined {
  // A set grows while it is walked, and takes no subject twice: parents that form a circle end the walk.
  const ancestry = new Set([subjects.get(code)])
  for (const subject of ancestry) {
    if (!subject) break
    if (
      subject.isSystem === 1 &&
      subject.parentCode === ADJUSTMENT_ROOT &&
      /^32010[12]$/.test(subject.code)
    ) {
      return readBranch(subject.code)
    }
    ancestry.add(subjects.get(subject.parentCode ?? ''))
  }
  return undefined
}
