/*
 * Computes opening, movement and ending figures for each pair of subject and auxiliary item that
 * has entries in the window. The entries are summed in two spans that meet at the start date,
 * gathered per pair, then joined with subject and item names and sorted. Summing and the ranking
 * of ties share one base filter and one map of sole items, so both assign an entry to the same
 * pair.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { AuxiliaryBalanceQuery, AuxiliaryBalanceRow } from '../../../shared/contracts/requests/book.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { createEmptySubjectStat, type SubjectStat, toBalanceAmounts } from './bookBalances.ts'
import { type EntryFilter, type EntrySum, iterateEntryItems, sumLedgerEntries } from './bookEntries.ts'
import { listAuxiliaryItemsById, listBookSubjects, listSoleCustomItemIds } from './bookQueryData.ts'
import { assertDateRange, getWindowFilter } from './bookRange.ts'

/** The figures of one subject and one item. */
interface Pair extends SubjectStat {
  code: string
  itemId: number
}

/**
 * By subject code, the item for which entries count that name none.
 */
type SoleItemIds = ReadonlyMap<string, number>

/** 辅助余额表. Opening rows know no items, so the opening is made of entries alone. */
export function getAuxiliaryBalances(db: DatabaseSync, query: AuxiliaryBalanceQuery): AuxiliaryBalanceRow[] {
  assertDateRange(query, 'english')
  // All queries run inside one read transaction, so that sums, names and ranks describe the same
  // state.
  return readTransaction(db, () => {
    const ledger = loadLedger(db, query.ledgerId)
    const soleItemIds = listSoleCustomItemIds(db, ledger.id)
    const { subjectCodeStart, subjectCodeEnd } = query
    const item = { impliedForCodes: [...soleItemIds.keys()] }
    const filter = { ...getWindowFilter(ledger, query), subjectCodeStart, subjectCodeEnd, item }
    const rows = buildRows(db, ledger.id, sumPairs(db, filter, query.startDate, soleItemIds))
    // Ranking reads the whole window, days before the start date included, but only for the
    // subjects with ties.
    return sortRows(rows, (codes) => rankByFirstEntry(db, { ...filter, codes }, soleItemIds))
  })
}

function sumPairs(
  db: DatabaseSync,
  filter: EntryFilter,
  startDate: string,
  soleItemIds: SoleItemIds,
): Pair[] {
  const pairs = new Map<string, Pair>()
  function pairOf({ code, itemId: namedId }: EntrySum): Pair {
    // The filter lets in unnamed entries only for the keys of soleItemIds, so the lookup finds an
    // item. Sums arrive with bigint ids; as numbers they match the ids in soleItemIds and the item
    // lookup.
    const itemId = Number(namedId ?? soleItemIds.get(code))
    return pairs.getOrInsert(toPairKey(code, itemId), { code, itemId, ...createEmptySubjectStat() })
  }
  // This span ends the day before startDate. When the window begins no earlier than startDate, it
  // is empty and the openings stay zero.
  for (const sum of sumLedgerEntries(db, { ...filter, beforeDate: startDate })) {
    pairOf(sum).openingCents += sum.debitCents - sum.creditCents
  }
  for (const sum of sumLedgerEntries(db, { ...filter, fromDate: startDate })) {
    const pair = pairOf(sum)
    pair.debitCents += sum.debitCents
    pair.creditCents += sum.creditCents
  }
  return [...pairs.values()]
}

function buildRows(db: DatabaseSync, ledgerId: number, pairs: Pair[]): AuxiliaryBalanceRow[] {
  const subjects = new Map(listBookSubjects(db, ledgerId).map((subject) => [subject.code, subject]))
  const items = listAuxiliaryItemsById(
    db,
    pairs.map(({ itemId }) => itemId),
  )
  return pairs.flatMap((pair) => {
    const [subject, item] = [subjects.get(pair.code), items.get(pair.itemId)]
    // A pair whose subject or item is not found gives no row.
    if (!subject || !item) return []
    return {
      subject_code: subject.code,
      subject_name: subject.name,
      level: subject.level,
      auxiliary_item_id: item.id,
      auxiliary_category: item.category,
      auxiliary_code: item.code,
      auxiliary_name: item.name,
      ...toBalanceAmounts(pair),
    }
  })
}

/** By subject and item code. Only where a customer and a supplier share a code are the entries asked who came first. */
function sortRows(
  rows: AuxiliaryBalanceRow[],
  rankPairs: (subjectCodes: string[]) => Map<string, number>,
): AuxiliaryBalanceRow[] {
  const { compare } = new Intl.Collator('zh-CN')
  const byCodes = (a: AuxiliaryBalanceRow, b: AuxiliaryBalanceRow) =>
    compare(a.subject_code, b.subject_code) || compare(a.auxiliary_code, b.auxiliary_code)
  rows.sort(byCodes)
  // After sorting, rows with equal codes stand next to each other, so a look at the row before
  // finds every tie.
  const tied = rows.filter((row, index) => index > 0 && byCodes(rows[index - 1]!, row) === 0)
  if (tied.length === 0) return rows
  const ranks = rankPairs(tied.map((row) => row.subject_code))
  const rankOf = (row: AuxiliaryBalanceRow) =>
    ranks.get(toPairKey(row.subject_code, row.auxiliary_item_id)) ?? 0
  // Codes still decide first; the rank only orders rows that compare equal.
  return rows.sort((a, b) => byCodes(a, b) || rankOf(a) - rankOf(b))
}

function rankByFirstEntry(
  db: DatabaseSync,
  filter: EntryFilter,
  soleItemIds: SoleItemIds,
): Map<string, number> {
  const ranks = new Map<string, number>()
  for (const { code, itemId } of iterateEntryItems(db, filter)) {
    // The size is taken before the insert, so pairs met as A, B, A, C get the ranks 0, 1 and 2.
    ranks.getOrInsert(toPairKey(code, Number(itemId ?? soleItemIds.get(code))), ranks.size)
  }
  return ranks
}

/**
 * The id comes first because it holds no space: whatever the code contains, two different pairs
 * cannot share a key.
 */
function toPairKey(subjectCode: string, itemId: number): string {
  return `${itemId} ${subjectCode}`
}
