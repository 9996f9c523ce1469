/*
 * Checks with a second connection that the lock outlasts a single transaction and is given up when
 * the action fails.
 */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { withExclusiveConnection } from './exclusiveConnection.ts'

test.each(['DELETE', 'WAL'])(
  'keeps others out between its transactions, and only then, in %s mode',
  (mode) => {
    const folder = createTemporaryFolder()
    const path = join(folder, 'books.db')
    const db = new DatabaseSync(path)
    db.exec(`PRAGMA journal_mode = ${mode}; CREATE TABLE entries (amount)`)
    const writeElsewhere = () => {
      // Without a timeout the refused write fails at once instead of waiting for the lock.
      const other = new DatabaseSync(path, { timeout: 0 })
      try {
        other.exec('INSERT INTO entries VALUES (1)')
      } finally {
        other.close()
      }
    }
    const fail = () => {
      expect(writeElsewhere).toThrow('database is locked')
      // This insert commits by itself, so the next check falls between two transactions.
      db.exec('INSERT INTO entries VALUES (2)')
      expect(writeElsewhere).toThrow('database is locked')
      throw new Error('the step failed')
    }
    expect(() => withExclusiveConnection(db, fail)).toThrow('the step failed')
    writeElsewhere()
    // 2 from the failed action, which had committed, and 1 from afterwards; both refused writes
    // added nothing.
    expect(db.prepare('SELECT sum(amount) AS sum FROM entries').get()).toEqual({ sum: 3 })
    db.close()
  },
)
