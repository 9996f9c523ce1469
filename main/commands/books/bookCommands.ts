/*
 * Builds the commands that read a ledger's books. Each one supplies only a small callback that
 * picks its extra fields and calls its service, while `bookCommand` does the common work: it
 * checks the actor, reads the payload, checks access to the ledger and wraps the result. The
 * callbacks get the raw fields beside the typed query, so each must convert its own fields before
 * passing them on.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { BookQuery } from '../../../shared/contracts/requests/book.ts'
import type { Fields } from '../../../shared/isRecord.ts'
import { getAuxiliaryBalances } from '../../services/books/auxiliaryBalances.ts'
import { getAuxiliaryDetail } from '../../services/books/auxiliaryDetail.ts'
import { getDetailLedger } from '../../services/books/detailLedger.ts'
import { getJournal } from '../../services/books/journal.ts'
import { listSubjectBalances } from '../../services/books/subjectBalances.ts'
import { requireCommandActor, requireCommandLedgerAccess } from '../framework/authz.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import { readBookQuery, readCodeRange, readFields, readFilterText, readId, readText } from './bookPayloads.ts'

/**
 * Only the boolean true includes subjects without figures; the text `true` counts as false.
 */
export const listSubjectBalancesCommand = bookCommand((db, query, { keyword, includeZeroBalance }) =>
  listSubjectBalances(db, {
    ...query,
    keyword: readFilterText(keyword),
    includeZeroBalance: includeZeroBalance === true,
  }),
)

export const getDetailLedgerCommand = bookCommand((db, query, { subjectCode }) =>
  getDetailLedger(db, { ...query, subjectCode: readText(subjectCode) }),
)

/**
 * The code range is optional and may be open at one end, as with an end code alone.
 */
export const getJournalCommand = bookCommand((db, query, fields) =>
  getJournal(db, { ...query, ...readCodeRange(fields) }),
)

export const getAuxiliaryBalancesCommand = bookCommand((db, query, fields) =>
  getAuxiliaryBalances(db, { ...query, ...readCodeRange(fields) }),
)

export const getAuxiliaryDetailCommand = bookCommand((db, query, { subjectCode, auxiliaryItemId }) =>
  getAuxiliaryDetail(db, {
    ...query,
    subjectCode: readText(subjectCode),
    auxiliaryItemId: readId(auxiliaryItemId),
  }),
)

/** Whoever may open a ledger may read its books: they ask for no permission. */
function bookCommand<Book>(
  read: (db: DatabaseSync, query: BookQuery, fields: Fields) => Book,
): Command<Book> {
  return (context, payload) =>
    withCommandResult(context, () => {
      // The actor is checked before the payload is read, so a caller who is not signed in is
      // refused whatever was sent.
      requireCommandActor(context.actor)
      const fields = readFields(payload)
      const query = readBookQuery(fields)
      // Access can only be checked now, since the ledger id comes out of the query, and it must be
      // checked before `read` touches the books.
      requireCommandLedgerAccess(context.db, context.actor, query.ledgerId)
      return read(context.db, query, fields)
    })
}
