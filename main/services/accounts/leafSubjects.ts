import type { DatabaseSync } from 'node:sqlite'
import { prepareOnce } from '../../database/prepareOnce.ts'

/**
 * A leaf takes postings: no other subject of its ledger names it as parent, and none has a code that begins
 * with its code and goes on. Latin letters count the same in either case, all other characters as they are.
 */

/** For a whole chart: the codes of its subjects that are no leaves. */
function findNonLeafCodes(subjects: readonly { code: string; parent_code: string | null }[]): Set<string> {
  const parentCodes = new Set(
    subjects.flatMap(({ code, parent_code }) => (parent_code === code ? [] : [parent_code])),
  )
  const continuedCodes = findContinuedCodes(subjects.map(({ code }) => foldCase(code)))
  const nonLeaves = subjects.filter(({ code }) => parentCodes.has(code) || continuedCodes.has(foldCase(code)))
  return new Set(nonLeaves.map(({ code }) => code))
}

export function listNonLeafCodes(db: DatabaseSync, ledgerId: number): Set<string> {
  const query = db.prepare('SELECT code, parent_code FROM subjects WHERE ledger_id = ?')
  return findNonLeafCodes(query.all(ledgerId) as { code: string; parent_code: string | null }[])
}

/**
 * For a few subjects: those that are no leaves. Codes of digits, which is nearly all, go by the index; to find
 * Latin letters in the other case takes a look at every code of the ledger.
 */
export function listNonLeafCodesAmong(db: DatabaseSync, ledgerId: number, codes: string[]): Set<string> {
  const query = prepareOnce(
    db,
    `SELECT value FROM json_each(:codes) WHERE
       EXISTS (SELECT 1 FROM subjects
         WHERE ledger_id = :ledgerId AND code > value AND code < value || char(0x10ffff))
       OR value IN (SELECT parent_code FROM subjects WHERE ledger_id = :ledgerId AND parent_code <> code)
       OR value GLOB '*[A-Za-z]*' AND EXISTS (SELECT 1 FROM subjects
         WHERE ledger_id = :ledgerId
           AND code COLLATE NOCASE > value AND code COLLATE NOCASE < value || char(0x10ffff))`,
  )
  const rows = query.all({ ledgerId, codes: JSON.stringify(codes) })
  return new Set(rows.map(({ value }) => value as string))
}

/** Matches the codes that begin with this one and go on. To be used with ESCAPE '\'. */
export function toLongerCodePattern(code: string): string {
  return `${code.replace(/[\\%_]/g, '\\$&')}_%`
}

/** In order, a code stands right before the ones that continue it. */
function findContinuedCodes(codes: string[]): Set<string> {
  const ordered = [...new Set(codes)].sort()
  return new Set(ordered.filter((code, index) => ordered[index + 1]?.startsWith(code)))
}

/** As SQLite's LIKE does it: the letters A to Z alone. */
function foldCase(code: string): string {
  return code.replace(/[A-Z]+/g, (letters) => letters.toLowerCase())
}
