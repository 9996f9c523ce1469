/*
 * Lists the entries of a subject's branch that count for one auxiliary item, with the balance
 * after each. Entries before the start date are summed into the opening figure, those from that
 * day on are listed, and buildDetailRows joins the two. Both queries share one filter and meet at
 * the start date, so no entry counts twice.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { AuxiliaryDetailQuery, AuxiliaryDetailResult } from '../../../shared/contracts/requests/book.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { buildDetailRows } from './bookBalances.ts'
import { listLedgerEntries, sumLedgerEntries } from './bookEntries.ts'
import { findBranch, getAuxiliaryItem, listSoleCustomItemIds } from './bookQueryData.ts'
import { assertDateRange, getWindowFilter } from './bookRange.ts'

/** 辅助明细账. Opening rows know no items, so the opening is made of entries alone. */
export function getAuxiliaryDetail(db: DatabaseSync, query: AuxiliaryDetailQuery): AuxiliaryDetailResult {
  assertDateRange(query, 'english')
  return readTransaction(db, () => {
    const { startDate, endDate } = query
    const ledger = loadLedger(db, query.ledgerId)
    const branch = findBranch(db, ledger.id, query.subjectCode)
    if (!branch) throw new Error('subject not found')
    const { subject, codes } = branch
    const auxiliary = getAuxiliaryItem(db, ledger.id, query.auxiliaryItemId)
    const soleItemIds = listSoleCustomItemIds(db, ledger.id)
    // If 7 is a subject's sole custom item, its entries without an item show up under 7 and under
    // no other.
    const impliedForCodes = codes.filter((code) => soleItemIds.get(code) === auxiliary.id)
    const filter = { ...getWindowFilter(ledger, query), codes, item: { id: auxiliary.id, impliedForCodes } }
    const earlier = sumLedgerEntries(db, { ...filter, beforeDate: startDate })
    // The sums come per subject and named item; without earlier entries the opening is 0n.
    const openingCents = earlier.reduce(
      (sum, { debitCents, creditCents }) => sum + debitCents - creditCents,
      0n,
    )
    const entries = listLedgerEntries(db, { ...filter, fromDate: startDate })
    return { subject, auxiliary, startDate, endDate, rows: buildDetailRows(openingCents, entries) }
  })
}
