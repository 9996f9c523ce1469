/*
 * Turns the entries as typed into entries that may be stored, or throws at the first rule they
 * break. Amounts become cents and rows without an amount fall away; then come the subjects, the
 * balance and the cash-flow items, each step relying on the ones before. The database is only read
 * here, so a refusal leaves nothing to undo. The set of cash subjects found while checking the
 * subjects decides which entries need a cash-flow item.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { VoucherEntryInput } from '../../../shared/contracts/requests/voucher.ts'
import { amountText, MAX_AMOUNT_CENTS, parseAmountToCents } from '../../../shared/money.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'
import { applyCashFlowMappings, type CashFlowMappingRule } from '../accounts/cashFlowMapping.ts'
import { listNonLeafCodesAmong } from '../accounts/leafSubjects.ts'
import type { StoredSubject } from '../accounts/subjectChart.ts'

/** An entry that may be stored: on a leaf of its ledger, with an amount on exactly one side. */
export interface PreparedVoucherEntry {
  summary: string
  subjectCode: string
  debitCents: number
  creditCents: number
  /**
   * Holds what the caller gave until the mapping has run; after that it is null on each entry
   * whose subject is not a cash one.
   */
  cashFlowItemId: number | null
}

/**
 * The entries of a voucher as they may be stored, without the empty rows: at least two, in balance, each cash
 * entry with its cash-flow item. Row numbers in refusals count the rows that have an amount.
 */
export function prepareVoucherEntries(
  db: DatabaseSync,
  ledgerId: number,
  inputs: readonly VoucherEntryInput[],
): PreparedVoucherEntry[] {
  const entries = normalizeVoucherEntries(inputs)
  if (entries.length < 2) throw new Error('至少需要两条有效分录')
  const cashSubjects = checkSubjects(db, ledgerId, entries)
  assertBalanced(entries)
  // Without a cash subject no rule can matter, so the query is saved; the next step still runs, to
  // refuse items on other entries.
  const rules = cashSubjects.size > 0 ? listVoucherCashFlowRules(db, ledgerId, entries) : []
  const resolved = resolveVoucherCashFlowEntries(entries, cashSubjects, rules)
  // Comes after the mapping, so that the final items are checked, whether they were given or came
  // from a rule.
  assertCashFlowItemsOfLedger(db, ledgerId, resolved)
  return resolved
}

export function normalizeVoucherEntries(inputs: readonly VoucherEntryInput[]): PreparedVoucherEntry[] {
  const entries = inputs.map((input) => ({
    summary: input.summary.trim(),
    subjectCode: input.subjectCode.trim(),
    debitCents: parseAmountToCents(input.debitAmount, '借方金额'),
    creditCents: parseAmountToCents(input.creditAmount, '贷方金额'),
    cashFlowItemId: input.cashFlowItemId,
  }))
  // Later row numbers count what is left here: if the second of three rows is empty, the third is
  // reported as 第2行. A row with amounts on both sides stays, to be refused with the subjects.
  return entries.filter(({ debitCents, creditCents }) => debitCents > 0 || creditCents > 0)
}

/** Gives each cash entry its cash-flow item; refuses an item on any other entry. */
export function resolveVoucherCashFlowEntries(
  entries: readonly PreparedVoucherEntry[],
  cashSubjects: ReadonlySet<string>,
  rules: readonly CashFlowMappingRule[],
): PreparedVoucherEntry[] {
  const { entries: matched, errors } = applyCashFlowMappings(
    entries.map((entry) => ({ ...entry, isCashFlow: cashSubjects.has(entry.subjectCode) })),
    rules,
  )
  // Only the first error is reported, even if several entries failed.
  if (errors[0]) throw new Error(errors[0])
  const misplaced = matched.findIndex(
    ({ isCashFlow, cashFlowItemId }) => !isCashFlow && cashFlowItemId !== null,
  )
  if (misplaced >= 0) throw new Error(`第${misplaced + 1}行非现金流科目，不应指定现金流量项目`)
  // Takes nothing but the item from the matched entries, which keeps `isCashFlow` out of the
  // result. This needs both lists to have the same order and length.
  return entries.map((entry, index) => ({ ...entry, cashFlowItemId: matched[index]!.cashFlowItemId }))
}

/** Refuses entries that no subject can take. Answers the codes of the cash subjects among them. */
function checkSubjects(
  db: DatabaseSync,
  ledgerId: number,
  entries: readonly PreparedVoucherEntry[],
): Set<string> {
  // Each code is looked up once, however many entries use it.
  const codes = [...new Set(entries.map(({ subjectCode }) => subjectCode))]
  const subjects = new Map(listSubjectKinds(db, ledgerId, codes).map((subject) => [subject.code, subject]))
  const nonLeafCodes = listNonLeafCodesAmong(db, ledgerId, codes)
  for (const [index, { subjectCode, debitCents, creditCents }] of entries.entries()) {
    const row = `第${index + 1}行`
    // Stands before the lookup, so that an empty code is reported as missing and not as an unknown
    // subject.
    if (!subjectCode) throw new Error(`${row}缺少会计科目`)
    if (debitCents > 0 && creditCents > 0) throw new Error(`${row}借贷不能同时有值`)
    if (!subjects.has(subjectCode)) throw new Error(`${row}科目不存在：${subjectCode}`)
    if (nonLeafCodes.has(subjectCode)) throw new Error(`${row}必须使用末级科目：${subjectCode}`)
  }
  return new Set(codes.filter((code) => subjects.get(code)?.is_cash_flow === 1))
}

function listSubjectKinds(
  db: DatabaseSync,
  ledgerId: number,
  codes: string[],
): Pick<StoredSubject, 'code' | 'is_cash_flow'>[] {
  // The codes travel as one JSON parameter, so the same statement serves any number of them.
  // Unknown codes simply yield no row.
  const query = prepareOnce(
    db,
    `SELECT code, is_cash_flow FROM subjects
     WHERE ledger_id = ? AND code IN (SELECT value FROM json_each(?))`,
  )
  return query.all(ledgerId, JSON.stringify(codes)) as Pick<StoredSubject, 'code' | 'is_cash_flow'>[]
}

function assertBalanced(entries: readonly PreparedVoucherEntry[]): void {
  const totalDebit = entries.reduce((sum, { debitCents }) => sum + debitCents, 0)
  const totalCredit = entries.reduce((sum, { creditCents }) => sum + creditCents, 0)
  // Equal totals are not enough: both could be zero. Counting in cents keeps the comparison exact:
  // 0.10 and 0.20 make 10 + 20 = 30.
  if (totalDebit === 0 || totalDebit !== totalCredit) throw new Error('借贷不平衡，无法保存')
  // Both sides are equal by now, so testing the debit covers the credit too. A total of exactly
  // the maximum passes.
  if (totalDebit > MAX_AMOUNT_CENTS) {
    throw new Error(`凭证借方合计不得超过 ${amountText(MAX_AMOUNT_CENTS)} 元`)
  }
}

/** Only the rules between subjects of the voucher: a ledger has hundreds. */
function listVoucherCashFlowRules(
  db: DatabaseSync,
  ledgerId: number,
  entries: readonly PreparedVoucherEntry[],
): CashFlowMappingRule[] {
  // Both ends of a rule must be in the voucher: with subjects A and B, a rule from A to B is read,
  // one from A to C is not.
  const query = prepareOnce(
    db,
    `SELECT subject_code AS subjectCode, counterpart_subject_code AS counterpartSubjectCode,
       entry_direction AS entryDirection, cash_flow_item_id AS cashFlowItemId
     FROM cash_flow_mappings
     WHERE ledger_id = :ledgerId AND subject_code IN (SELECT value FROM json_each(:codes))
       AND counterpart_subject_code IN (SELECT value FROM json_each(:codes))`,
  )
  const codes = JSON.stringify(entries.map(({ subjectCode }) => subjectCode))
  return query.all({ ledgerId, codes }) as unknown as CashFlowMappingRule[]
}

function assertCashFlowItemsOfLedger(
  db: DatabaseSync,
  ledgerId: number,
  entries: readonly PreparedVoucherEntry[],
): void {
  const query = prepareOnce(db, 'SELECT 1 FROM cash_flow_items WHERE id = ? AND ledger_id = ?')
  for (const [index, { cashFlowItemId }] of entries.entries()) {
    // An item that exists but belongs to another ledger finds no row and is refused like an
    // unknown one; entries without an item are passed over.
    if (cashFlowItemId !== null && !query.get(cashFlowItemId, ledgerId)) {
      throw new Error(`第${index + 1}行现金流量项目无效`)
    }
  }
}
