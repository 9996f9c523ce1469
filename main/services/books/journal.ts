/*
 * Lists a ledger's journal: the entries that the query's range and subject codes select, each with
 * its subject's name added. The range is checked before anything is read; ledger, names and
 * entries are then read inside a single readTransaction call.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { JournalQuery, JournalRow } from '../../../shared/contracts/requests/book.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { listLedgerEntries } from './bookEntries.ts'
import { listBookSubjects } from './bookQueryData.ts'
import { assertDateRange, getRangeFilter } from './bookRange.ts'

/** 序时账 */
export function getJournal(db: DatabaseSync, query: JournalQuery): JournalRow[] {
  assertDateRange(query, 'english')
  return readTransaction(db, () => {
    const ledger = loadLedger(db, query.ledgerId)
    // An entry's name is looked up here by code. An entry whose code is not among the listed
    // subjects shows the code as its name.
    const names = new Map(listBookSubjects(db, ledger.id).map(({ code, name }) => [code, name]))
    const { subjectCodeStart, subjectCodeEnd } = query
    return listLedgerEntries(db, { ...getRangeFilter(query), subjectCodeStart, subjectCodeEnd }).map(
      (entry) => ({
        entry_id: entry.entry_id,
        voucher_id: entry.voucher_id,
        voucher_date: entry.voucher_date,
        voucher_number: entry.voucher_number,
        voucher_word: entry.voucher_word,
        summary: entry.summary,
        subject_code: entry.subject_code,
        subject_name: names.get(entry.subject_code) ?? entry.subject_code,
        debit_amount: entry.debit_amount,
        credit_amount: entry.credit_amount,
      }),
    )
  })
}
