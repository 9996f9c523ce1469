import type { DatabaseSync } from 'node:sqlite'

// Rows written straight into the books: what only closed years, imports or other standards would leave there.

/** A subject code with an amount in cents, credits negative, and the auxiliary item that the entry names. */
export type StoredEntry = [subjectCode: string, cents: number, auxiliaryItemId?: number]

/** A voucher of any date, posted unless told otherwise. Its entries bear its date and word as their summary. */
export function storeVoucher(
  db: DatabaseSync,
  ledgerId: number,
  date: string,
  entries: StoredEntry[],
  { status = 2, word = '记', number = 0 } = {},
): void {
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_word, status, voucher_number)
       VALUES (?, ?, ?, ?, ?, COALESCE(?, (SELECT COUNT(*) + 1 FROM vouchers)))`,
    )
    .run(ledgerId, date.slice(0, 7), date, word, status, number || null)
  const insert = db.prepare(
    `INSERT INTO voucher_entries
       (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount, auxiliary_item_id)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  )
  for (const [index, [code, cents, itemId = null]] of entries.entries()) {
    insert.run(
      lastInsertRowid,
      index,
      `${date} ${word}`,
      code,
      Math.max(cents, 0),
      Math.max(-cents, 0),
      itemId,
    )
  }
}

export function storeOpeningRows(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
  rows: StoredEntry[],
): void {
  const insert = db.prepare(
    'INSERT INTO initial_balances (ledger_id, period, subject_code, debit_amount, credit_amount) VALUES (?, ?, ?, ?, ?)',
  )
  for (const [code, cents] of rows)
    insert.run(ledgerId, period, code, Math.max(cents, 0), Math.max(-cents, 0))
}

/** An auxiliary item, linked as a custom item to the given subjects; answers its id. */
export function storeAuxiliaryItem(
  db: DatabaseSync,
  ledgerId: number,
  { category = 'custom', code, linkedTo = [] }: { category?: string; code: string; linkedTo?: string[] },
): number {
  const insert = db.prepare(
    'INSERT INTO auxiliary_items (ledger_id, category, code, name) VALUES (?, ?, ?, ?)',
  )
  const id = Number(insert.run(ledgerId, category, code, `项目${code}`).lastInsertRowid)
  const link = db.prepare(
    `INSERT INTO subject_auxiliary_custom_items (subject_id, auxiliary_item_id)
     SELECT id, ? FROM subjects WHERE ledger_id = ? AND code = ?`,
  )
  for (const subjectCode of linkedTo) link.run(id, ledgerId, subjectCode)
  return id
}
