/*
 * Computes the balance list of a ledger's subjects for a date range. Stats of single subjects come
 * from the book window and are added up along the parents; only then are subjects filtered and
 * cents turned into amounts. Hiding a subject therefore takes nothing from the sums of those above
 * it.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { SubjectBalanceQuery, SubjectBalanceRow } from '../../../shared/contracts/requests/book.ts'
import { resolveParentSubjectCodes } from '../../../shared/subjects/subjectParents.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { listNonLeafCodes } from '../accounts/leafSubjects.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { createEmptySubjectStat, type SubjectStat, toBalanceAmounts } from './bookBalances.ts'
import { type BookSubjectRow, listBookSubjects } from './bookQueryData.ts'
import { assertDateRange } from './bookRange.ts'
import { buildExactSubjectStats, readBookWindow } from './bookWindow.ts'

/** 科目余额表, in the order of the codes. */
export function listSubjectBalances(db: DatabaseSync, query: SubjectBalanceQuery): SubjectBalanceRow[] {
  assertDateRange(query, 'chinese')
  return readTransaction(db, () => {
    const ledger = loadLedger(db, query.ledgerId)
    const subjects = listBookSubjects(db, ledger.id)
    const exactStats = buildExactSubjectStats(db, readBookWindow(db, ledger, query))
    const stats = buildRolledUpSubjectStats(subjects, exactStats)
    const nonLeafCodes = listNonLeafCodes(db, ledger.id)
    const keyword = query.keyword?.trim().toLowerCase() ?? ''
    return subjects.flatMap(({ code, name, category, balance_direction, level }): SubjectBalanceRow[] => {
      const stat = stats.get(code) ?? createEmptySubjectStat()
      // A subject is left out as zero only if each of its sums is 0n: with 500n both debited and
      // credited it keeps its row.
      if (!query.includeZeroBalance && Object.values(stat).every((cents) => cents === 0n)) return []
      // Code and name are searched as one text, so "11" finds code 1122 as well as a name with 11
      // in it.
      if (!`${code} ${name}`.toLowerCase().includes(keyword)) return []
      const subject = { subject_code: code, subject_name: name, category, balance_direction, level }
      return [{ ...subject, is_leaf: nonLeafCodes.has(code) ? 0 : 1, ...toBalanceAmounts(stat) }]
    })
  })
}

/** Each subject's own figures go to itself and to all above it. */
function buildRolledUpSubjectStats(
  subjects: readonly BookSubjectRow[],
  exactStats: ReadonlyMap<string, SubjectStat>,
): Map<string, SubjectStat> {
  const parents = resolveParentSubjectCodes(subjects)
  const stats = new Map<string, SubjectStat>()
  for (const [ownCode, own] of exactStats) {
    // Imported subjects may name each other as parents.
    const reached = new Set<string>()
    // If 112201 names 1122 as its parent, 500n debited on 112201 is added to both. The walk ends
    // at a code without a parent or at one already reached, so a cycle adds the figures once to
    // each of its codes.
    for (let code: string | undefined = ownCode; code && !reached.has(code); code = parents.get(code)) {
      reached.add(code)
      const stat = stats.getOrInsertComputed(code, createEmptySubjectStat)
      stat.openingCents += own.openingCents
      stat.debitCents += own.debitCents
      stat.creditCents += own.creditCents
    }
  }
  return stats
}
