/*
 * Checks on an in-memory table what remains after a step throws, both inside an outer transaction
 * and without one. The rows show what was kept, and isTransaction shows that no transaction is
 * left open.
 */
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { nestedTransaction } from './nestedTransaction.ts'

function openNotes() {
  const db = new DatabaseSync(':memory:')
  db.exec('CREATE TABLE notes (text TEXT)')
  const write = (text: string) => db.prepare('INSERT INTO notes VALUES (?)').run(text)
  const read = () =>
    db
      .prepare('SELECT text FROM notes')
      .all()
      .map((row) => row.text)
  return { db, write, read }
}

test('a failed step leaves the rest of the transaction as it was', () => {
  const { db, write, read } = openNotes()
  nestedTransaction(db, () => {
    write('before')
    const failingStep = () =>
      nestedTransaction(db, () => {
        // This step has already released its savepoint when the error comes. Its row still goes,
        // because the savepoint of the failing step around it was set earlier and is rolled back.
        nestedTransaction(db, () => write('inner'))
        throw new Error('refused')
      })
    expect(failingStep).toThrow('refused')
    write('after')
  })
  expect(read()).toEqual(['before', 'after'])
  expect(db.isTransaction).toBe(false)
})

test('without a transaction around it, a failed step rolls back its own', () => {
  const { db, write, read } = openNotes()
  const failing = () =>
    nestedTransaction(db, () => {
      write('lost')
      throw new Error('refused')
    })
  expect(failing).toThrow('refused')
  expect(read()).toEqual([])
  expect(db.isTransaction).toBe(false)
})
