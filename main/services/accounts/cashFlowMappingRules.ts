/*
 * Stores the rules that lead from a cash subject, a counterpart and a direction to a cash-flow
 * item, and lists them along with the items. Creating and updating share one check, which turns
 * raw input into a rule with trimmed codes whose subjects and item belong to the ledger. Only then
 * is anything written.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  CashFlowDirection,
  CashFlowItemRow,
  CashFlowMappingRow,
} from '../../../shared/contracts/requests/cashFlow.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { normalizeText } from './accountFields.ts'
import type { CashFlowMappingRule } from './cashFlowMapping.ts'
import { findSubject } from './subjectChart.ts'

/** A rule as users give it, not checked yet. */
export type CashFlowMappingInput = Omit<CashFlowMappingRule, 'entryDirection'> & { entryDirection: string }

export function listCashFlowItems(db: DatabaseSync, ledgerId: number): CashFlowItemRow[] {
  loadLedger(db, ledgerId)
  return db
    .prepare(
      'SELECT id, code, name, category, direction FROM cash_flow_items WHERE ledger_id = ? ORDER BY code',
    )
    .all(ledgerId) as unknown as CashFlowItemRow[]
}

/** Rows without a counterpart, which old books may hold, are no rules. */
export function listCashFlowMappings(db: DatabaseSync, ledgerId: number): CashFlowMappingRow[] {
  loadLedger(db, ledgerId)
  // A rule whose subject is gone from the chart still appears, with a null name, thanks to the
  // left joins. One whose item is gone does not.
  return db
    .prepare(
      `SELECT rule.id, rule.ledger_id, subject_code, subject.name AS subject_name,
         counterpart_subject_code, counterpart.name AS counterpart_subject_name, entry_direction,
         cash_flow_item_id, item.code AS cash_flow_item_code, item.name AS cash_flow_item_name
       FROM cash_flow_mappings rule
       JOIN cash_flow_items item ON item.id = cash_flow_item_id
       LEFT JOIN subjects subject ON subject.ledger_id = rule.ledger_id AND subject.code = subject_code
       LEFT JOIN subjects counterpart
         ON counterpart.ledger_id = rule.ledger_id AND counterpart.code = counterpart_subject_code
       WHERE rule.ledger_id = ? AND counterpart_subject_code <> ''
       ORDER BY subject_code, counterpart_subject_code, entry_direction`,
    )
    .all(ledgerId) as unknown as CashFlowMappingRow[]
}

/**
 * Gives just the ledger a rule belongs to, and throws for an unknown id.
 */
export function loadCashFlowMapping(db: DatabaseSync, id: number): Pick<CashFlowMappingRow, 'ledger_id'> {
  const rule = db.prepare('SELECT ledger_id FROM cash_flow_mappings WHERE id = ?').get(id)
  if (!rule) throw new Error('现金流匹配规则不存在')
  return rule as Pick<CashFlowMappingRow, 'ledger_id'>
}

export function createCashFlowMapping(
  db: DatabaseSync,
  { ledgerId, ...input }: CashFlowMappingInput & { ledgerId: number },
): number {
  loadLedger(db, ledgerId)
  const rule = checkRule(db, ledgerId, input)
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO cash_flow_mappings
         (ledger_id, subject_code, counterpart_subject_code, entry_direction, cash_flow_item_id)
       VALUES (:ledgerId, :subjectCode, :counterpartSubjectCode, :entryDirection, :cashFlowItemId)`,
    )
    .run({ ledgerId, ...rule })
  return Number(lastInsertRowid)
}

export function updateCashFlowMapping(
  db: DatabaseSync,
  { id, ...input }: CashFlowMappingInput & { id: number },
): void {
  // The ledger comes from the stored rule and not from the caller, so an update cannot move a rule
  // to another ledger or check it against the wrong chart.
  const rule = checkRule(db, loadCashFlowMapping(db, id).ledger_id, input)
  db.prepare(
    `UPDATE cash_flow_mappings SET subject_code = :subjectCode,
       counterpart_subject_code = :counterpartSubjectCode, entry_direction = :entryDirection,
       cash_flow_item_id = :cashFlowItemId
     WHERE id = :id`,
  ).run({ id, ...rule })
}

/**
 * An unknown id deletes nothing and raises no error.
 */
export function deleteCashFlowMapping(db: DatabaseSync, id: number): void {
  db.prepare('DELETE FROM cash_flow_mappings WHERE id = ?').run(id)
}

/**
 * Returns a new object whose four keys are exactly the named parameters of the insert and the
 * update. Extra fields of the input are dropped here, since node:sqlite by default rejects a named
 * parameter that the statement does not have.
 */
function checkRule(db: DatabaseSync, ledgerId: number, input: CashFlowMappingInput) {
  const { entryDirection, cashFlowItemId } = input
  if (!isCashFlowDirection(entryDirection)) throw new Error('现金流方向不合法')
  const subjectCode = normalizeText(input.subjectCode, '现金流科目')
  const counterpartSubjectCode = normalizeText(input.counterpartSubjectCode, '对方科目')
  const subject = findSubject(db, ledgerId, subjectCode)
  if (!subject) throw new Error(`科目不存在：${subjectCode}`)
  // Only the rule's own subject needs the cash-flow flag. The counterpart merely has to exist,
  // though matching leaves cash counterparts out.
  if (subject.is_cash_flow !== 1) throw new Error('现金流科目必须是已启用现金流标记的科目')
  if (!findSubject(db, ledgerId, counterpartSubjectCode)) {
    throw new Error(`科目不存在：${counterpartSubjectCode}`)
  }
  // Asks for id and ledger together, so an item of another ledger is as invalid as one that does
  // not exist.
  const item = db.prepare('SELECT 1 FROM cash_flow_items WHERE id = ? AND ledger_id = ?')
  if (!item.get(cashFlowItemId, ledgerId)) throw new Error('现金流量项目无效')
  return { subjectCode, counterpartSubjectCode, entryDirection, cashFlowItemId }
}

/**
 * Compares exactly, without trimming or folding case: 'Inflow' is refused. Passing it narrows the
 * text to the type that a rule requires.
 */
function isCashFlowDirection(text: string): text is CashFlowDirection {
  return text === 'inflow' || text === 'outflow'
}
