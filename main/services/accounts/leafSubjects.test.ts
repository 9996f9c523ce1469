/*
 * Runs small charts through both ways of finding the codes that are no leaves, one reading the
 * whole ledger and one given a list of codes. Each case opens its own database, and both results
 * must match in content and order.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { listNonLeafCodes, listNonLeafCodesAmong } from './leafSubjects.ts'

type Subject = [code: string, parentCode?: string]

/**
 * Among the wildcards `1%` stays a leaf, although as a LIKE pattern it would match `1x2`.
 */
const CHARTS: [what: string, subjects: Subject[], nonLeaves: string[]][] = [
  ['a longer code', [['1001'], ['1002'], ['100201'], ['10020101'], ['1003']], ['1002', '100201']],
  ['a parent whose code the child does not continue', [['1001'], ['1002'], ['9', '1001']], ['1001']],
  ['Latin letters in either case', [['1002ab'], ['1002AB01'], ['1002AC']], ['1002ab']],
  ['codes that differ in case alone', [['1002a'], ['1002A']], []],
  ['other letters as they are', [['é'], ['É1']], []],
  ['wildcards', [['1%'], ['1_'], ['1\\'], ['1x2'], ['1_2'], ['1\\3']], ['1_', '1\\']],
  ['a subject that names itself', [['1001', '1001']], []],
]

test.each(CHARTS)('%s', (_what, subjects, nonLeaves) => {
  const db = openTestDatabase()
  db.exec(`INSERT INTO ledgers (id, name, start_period, current_period)
    VALUES (1, '甲', '2026-01', '2026-01'), (2, '乙', '2026-01', '2026-01')`)
  const insert = db.prepare(
    "INSERT INTO subjects (ledger_id, code, name, parent_code, category) VALUES (?, ?, '科目', ?, 'asset')",
  )
  for (const [code, parentCode = null] of subjects) {
    insert.run(1, code, parentCode)
    // Without the ledger condition in a query, 10019 in ledger 2 would turn 1001 of ledger 1 into
    // a non-leaf.
    insert.run(2, `${code}9`, code)
  }
  expect([...listNonLeafCodes(db, 1)]).toEqual(nonLeaves)
  const codes = subjects.map(([code]) => code)
  expect([...listNonLeafCodesAmong(db, 1, codes)]).toEqual(nonLeaves)
})
