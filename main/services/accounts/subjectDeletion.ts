import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { refusal } from '../../runtime/commandError.ts'
import { insertCarryForwardRule, listStoredCarryForwardRules } from '../closing/storedRules.ts'
import { listNonLeafCodesAmong } from './leafSubjects.ts'
import type { StoredSubject } from './subjectChart.ts'

/**
 * What may still name a subject's code; the schema does not look. The vouchers come last, because all entries of
 * the ledger have to be read. The deleted ones count: they can be restored.
 */
const USES: [query: string, message: string][] = [
  [
    'SELECT 1 FROM subjects WHERE ledger_id = :ledgerId AND parent_code = :code',
    '该科目存在下级科目，无法删除',
  ],
  [
    `SELECT 1 FROM initial_balances
     WHERE ledger_id = :ledgerId AND subject_code = :code AND (debit_amount <> 0 OR credit_amount <> 0)`,
    '该科目已有期初余额，无法删除',
  ],
  [
    `SELECT 1 FROM cash_flow_mappings
     WHERE ledger_id = :ledgerId AND :code IN (subject_code, counterpart_subject_code)`,
    '该科目已被现金流量匹配规则使用，无法删除',
  ],
  [
    'SELECT 1 FROM pl_carry_forward_rules WHERE ledger_id = :ledgerId AND to_subject_code = :code',
    '该科目是损益结转的目标科目，无法删除',
  ],
  [
    // The CROSS JOIN makes it start from the ledger's vouchers, not from the entries of all ledgers.
    `SELECT 1 FROM vouchers CROSS JOIN voucher_entries ON voucher_id = vouchers.id
     WHERE ledger_id = :ledgerId AND subject_code = :code`,
    '该科目已被凭证使用（含已删除的凭证），无法删除',
  ],
]

/**
 * Removes a subject that nothing in its ledger names, together with the rule by which it was closed and the zeros that
 * were typed as its opening balance. Once its parent takes postings again, that needs a rule too, or no month could be
 * closed.
 */
export function deleteSubject(db: DatabaseSync, subject: StoredSubject): void {
  const { id, ledger_id: ledgerId, code, parent_code: parentCode } = subject
  if (subject.is_system === 1) throw new Error('系统科目不可删除')
  nestedTransaction(db, () => {
    for (const [query, message] of USES) {
      const isUsed = db.prepare(`${query} LIMIT 1`).get({ ledgerId, code })
      if (isUsed) throw refusal('CONFLICT', message, { subjectId: id, code })
    }
    const rules = listStoredCarryForwardRules(db, ledgerId)
    db.prepare('DELETE FROM pl_carry_forward_rules WHERE ledger_id = ? AND from_subject_code = ?').run(
      ledgerId,
      code,
    )
    db.prepare('DELETE FROM initial_balances WHERE ledger_id = ? AND subject_code = ?').run(ledgerId, code)
    db.prepare('DELETE FROM subjects WHERE id = ?').run(id)
    const findRule = (source: string) => rules.find((rule) => rule.from_subject_code === source)
    const rule = findRule(code)
    if (!rule || !parentCode || findRule(parentCode)) return
    if (listNonLeafCodesAmong(db, ledgerId, [parentCode]).size > 0) return
    insertCarryForwardRule(db, ledgerId, {
      fromSubjectCode: parentCode,
      toSubjectCode: rule.to_subject_code,
    })
  })
}
