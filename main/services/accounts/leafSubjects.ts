import type { DatabaseSync } from 'node:sqlite'
import { findNonLeafCodes } from '../../../shared/subjects/leafCodes.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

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
