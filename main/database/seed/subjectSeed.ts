/*
 * Chooses the built-in chart for a standard and writes it into a ledger's subjects, in one nested
 * transaction and in the order of the chart. Other seeds read the same chart through the getter.
 */
import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../nestedTransaction.ts'
import { ENTERPRISE_SUBJECTS } from './enterpriseSubjects.ts'
import { NPO_SUBJECTS } from './npoSubjects.ts'
import type { StandardSubjectDefinition } from './standardSubject.ts'

/** The built-in chart of a standard. */
export function getStandardSubjects(standardType: string): readonly StandardSubjectDefinition[] {
  // Any standard other than 'npo' gets the enterprise chart.
  return standardType === 'npo' ? NPO_SUBJECTS : ENTERPRISE_SUBJECTS
}

/** Gives a ledger the chart of its standard. A subject whose code it already has stays as it is. */
export function seedSubjectsForLedger(db: DatabaseSync, ledgerId: number, standardType = 'enterprise'): void {
  const insert = db.prepare(
    `INSERT OR IGNORE INTO subjects
       (ledger_id, code, name, parent_code, category, balance_direction, has_auxiliary, is_cash_flow, level, is_system)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  nestedTransaction(db, () => {
    for (const subject of getStandardSubjects(standardType)) {
      // SQLite parameters take neither booleans nor undefined, hence 0, 1 and null. A row with a
      // parent but no level gets 2, so a deeper one must state its level.
      insert.run(
        ledgerId,
        subject.code,
        subject.name,
        subject.parent_code ?? null,
        subject.category,
        subject.balance_direction,
        subject.has_auxiliary ? 1 : 0,
        subject.is_cash_flow ? 1 : 0,
        subject.level ?? (subject.parent_code ? 2 : 1),
        subject.is_system === false ? 0 : 1,
      )
    }
  })
}
