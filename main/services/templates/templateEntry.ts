/*
 * Converts one loosely typed record into a checked template entry, with small field functions that
 * trim the value, accept its known spellings and throw a user message otherwise. Code and category
 * are settled first, because the category decides whether a closing target is needed. Uniqueness
 * concerns several entries, so callers check it separately, after normalizing.
 */
import { CATEGORY_OPTIONS, type StandardType } from '../../../shared/accountingStandards.ts'
import type { SubjectTemplateEntry } from '../../../shared/contracts/subjectTemplates.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import {
  formatCarryForwardTargetOption,
  requiresCarryForwardTarget,
} from '../../../shared/subjects/subjectTemplateRules.ts'
import { getCarryForwardTargetReferences } from './subjectReferences.ts'

/**
 * Turns the cells of a workbook row, or the fields of a screen or command, into a template entry. The first
 * wrong field ends it with a message for the user.
 */
export function normalizeTemplateEntry(
  standardType: StandardType,
  rawEntry: unknown,
  index: number,
): SubjectTemplateEntry {
  // Input that is no record counts as an empty one and so fails on the missing code.
  const raw: { [Field in keyof SubjectTemplateEntry]?: unknown } = isRecord(rawEntry) ? rawEntry : {}
  const code = normalizeSubjectCode(raw.code)
  const category = normalizeCategory(standardType, raw.category)
  return {
    code,
    name: normalizeRequiredText(raw.name, '科目名称'),
    category,
    balanceDirection: normalizeBalanceDirection(raw.balanceDirection),
    isCashFlow: normalizeBoolean(raw.isCashFlow, '是否现金科目'),
    enabled: normalizeBoolean(raw.enabled, '是否启用'),
    sortOrder: normalizeSortOrder(raw.sortOrder, index + 1),
    carryForwardTargetCode: normalizeCarryForwardTargetCode(
      standardType,
      category,
      raw.carryForwardTargetCode,
    ),
    note: normalizeOptionalText(raw.note),
  }
}

/**
 * Expects normalized codes: compared as raw input, 1991 and a padded 1991 would pass as different.
 */
export function assertUniqueCodes(entries: readonly { code: string }[]): void {
  const codes = new Set<string>()
  for (const { code } of entries) {
    if (codes.has(code)) throw new Error(`科目编码 ${code} 在导入模板中重复`)
    codes.add(code)
  }
}

export function normalizeRequiredText(value: unknown, field: string): string {
  const text = toText(value)
  if (!text) throw new Error(`${field}不能为空`)
  return text
}

/**
 * Blank text becomes null, so optional fields have a single form for no content.
 */
export function normalizeOptionalText(value: unknown): string | null {
  return toText(value) || null
}

/**
 * Only null and undefined become empty; 0 and false keep their texts, which the checks for
 * switches rely on.
 */
function toText(value: unknown): string {
  return String(value ?? '').trim()
}

function normalizeSubjectCode(value: unknown): string {
  const code = normalizeRequiredText(value, '科目编码')
  // The code stays text, so leading zeros survive.
  if (!/^\d{4}$/.test(code)) throw new Error('一级科目编码必须为 4 位数字')
  return code
}

function normalizeCategory(standardType: StandardType, value: unknown): SubjectTemplateEntry['category'] {
  const text = normalizeRequiredText(value, '科目类别')
  // Accepts the stored value or the displayed label: profit_loss and 损益类 both give profit_loss for
  // an enterprise.
  const option = CATEGORY_OPTIONS[standardType].find(
    (option) => text === option.value || text === option.label,
  )
  if (!option) throw new Error(`科目类别 ${text} 不适用于当前账套类型`)
  return option.value
}

/**
 * Blank is refused here, since neither side could serve as a default.
 */
function normalizeBalanceDirection(value: unknown): 1 | -1 {
  const text = toText(value)
  if (text === '借' || text === '1') return 1
  if (text === '贷' || text === '-1') return -1
  throw new Error('余额方向仅支持“借”或“贷”')
}

function normalizeBoolean(value: unknown, field: string): boolean {
  const text = toText(value)
  // Blank means no, so an entry that leaves out enabled comes out disabled.
  if (['', '否', 'false', '0'].includes(text)) return false
  if (['是', 'true', '1'].includes(text)) return true
  throw new Error(`${field}仅支持“是”或“否”`)
}

function normalizeSortOrder(value: unknown, fallback: number): number {
  const text = toText(value)
  if (!text) return fallback
  const sortOrder = Number(text)
  // Refuses 0, negatives, fractions such as 2.5, and texts that Number turns into NaN.
  if (!Number.isInteger(sortOrder) || sortOrder <= 0) throw new Error('排序号必须为正整数')
  return sortOrder
}

/** A target outside the offered ones passes: whether a ledger can use it shows at its period end. */
function normalizeCarryForwardTargetCode(
  standardType: StandardType,
  category: string,
  value: unknown,
): string | null {
  // Expects the stored category value, not its label. A target given for a category that needs
  // none is dropped without a message.
  if (!requiresCarryForwardTarget(standardType, category)) return null
  const text = toText(value)
  if (!text) {
    const subjects = standardType === 'npo' ? '民非收入或费用类科目' : '损益类科目'
    throw new Error(`${subjects}必须指定期末结转目标科目`)
  }
  // For 本年利润 the code, the name and the full option text all lead to 4103.
  const target = getCarryForwardTargetReferences(standardType).find((reference) =>
    [reference.code, reference.name, formatCarryForwardTargetOption(reference)].includes(text),
  )
  if (target) return target.code
  // Takes four leading digits only before a blank or the end: 4103 随便 gives 4103, while 41031
  // gives nothing.
  const code = /^\d{4}(?=\s|$)/.exec(text)?.[0]
  if (!code) throw new Error('期末结转目标科目必须为 4 位数字编码')
  return code
}
