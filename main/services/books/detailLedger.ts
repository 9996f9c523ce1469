/*
 * Builds the detail book of one subject and of the codes that begin with its own: an opening
 * balance, then the entries of the asked range. The dates are checked before the database is
 * touched; ledger, branch, window and entries are then read inside one transaction.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { DetailLedgerQuery, DetailLedgerResult } from '../../../shared/contracts/requests/book.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { isInOpeningRow } from '../accounts/openingRows.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { buildDetailRows } from './bookBalances.ts'
import { listLedgerEntries } from './bookEntries.ts'
import { findBranch } from './bookQueryData.ts'
import { assertDateRange } from './bookRange.ts'
import { buildExactSubjectStats, readBookWindow } from './bookWindow.ts'

/** 科目明细账 */
export function getDetailLedger(db: DatabaseSync, query: DetailLedgerQuery): DetailLedgerResult {
  assertDateRange(query, 'chinese')
  return readTransaction(db, () => {
    const { startDate, endDate } = query
    const ledger = loadLedger(db, query.ledgerId)
    const branch = findBranch(db, ledger.id, query.subjectCode)
    if (!branch) throw new Error('科目不存在')
    const { subject, codes } = branch
    const window = readBookWindow(db, ledger, query)
    const filter = { ...window.filter, codes }
    // Ending the window at startDate leaves only the spans before it, so these stats hold the
    // opening rows plus earlier entries. A code with neither has no stat and adds zero below.
    const earlier = buildExactSubjectStats(db, { ...window, filter: { ...filter, beforeDate: startDate } })
    const openingCents = codes.reduce((sum, code) => sum + (earlier.get(code)?.openingCents ?? 0n), 0n)
    // Entries that an opening row already holds would otherwise count twice.
    const entries = listLedgerEntries(db, { ...filter, fromDate: startDate }).filter(
      (entry) => !isInOpeningRow(window.openingRows, entry.subject_code, entry.voucher_date.slice(0, 7)),
    )
    return { subject, startDate, endDate, rows: buildDetailRows(openingCents, entries) }
  })
}
