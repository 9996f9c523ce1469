/*
 * Fills the large books with documents for ten ledgers, then times the list command for ledger 1
 * beside one SQL statement. Both run once before the timing, to make sure that they list the same
 * number of documents. The documents have to be inserted before that.
 */
import type { DatabaseSync } from 'node:sqlite'
import { listElectronicVouchersCommand } from '../../main/commands/electronicVouchers/electronicVoucherCommands.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { measureSideBySide } from './support/sideBySide.ts'

/**
 * The link and the latest verification are subqueries so that each record gives one row: joined,
 * its two verifications would list it twice, and a record without a link would drop out.
 */
const BARE_LIST = `SELECT r.*, f.original_name, f.stored_path, f.sha256, f.file_size,
    (SELECT voucher_id FROM voucher_source_links WHERE source_type = 'electronic_voucher' AND source_record_id = r.id),
    (SELECT verification_status FROM electronic_voucher_verifications WHERE record_id = r.id ORDER BY id DESC LIMIT 1)
  FROM electronic_voucher_records r JOIN electronic_voucher_files f ON f.id = r.file_id
  WHERE r.ledger_id = 1 ORDER BY r.id DESC`

/** The list of one ledger's documents, in turn with the one statement that reads them. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  insertDocuments(db)
  const context = createTestContext({ db, isAdmin: true })
  const bareList = db.prepare(BARE_LIST)
  const action = () => runCommand(context, listElectronicVouchersCommand, { ledgerId: 1 })
  const yardstick = () => bareList.all()
  // Ledger 1 holds a tenth of 200,000 documents. Any other count on either side ends the run, as
  // the times would then not compare like with like.
  for (const { length } of [await action(), yardstick()]) {
    if (length !== 20_000) throw new Error(`${length} documents were listed`)
  }
  const name = 'listing 20,000 electronic vouchers among 200,000, beside the bare statement'
  return [await measureSideBySide(name, { action, yardstick, rounds: 15, limit: 1.5 })]
}

/** Ten ledgers take turns. Every document has two verifications, and two of three are linked. */
function insertDocuments(db: DatabaseSync): void {
  // One transaction spares a commit per statement. File, record and linked voucher share an id:
  // document 10 is in ledger 10 % 10 + 1 = 1, document 9 in ledger 10. Documents 1 and 2 are
  // linked, 3 isn't. `column1` is SQLite's own name for the first column of VALUES, and joining
  // the two states to all records without a condition gives each record both.
  db.exec(`BEGIN;
    WITH RECURSIVE numbers(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM numbers WHERE id < 200000)
    INSERT INTO electronic_voucher_files (id, ledger_id, original_name, stored_name, stored_path, sha256)
      SELECT id, id % 10 + 1, '发票' || id || '.pdf', id || '.pdf', hex(randomblob(60)), hex(randomblob(32))
      FROM numbers;
    INSERT INTO electronic_voucher_records (id, ledger_id, file_id, source_number, amount_cents, fingerprint)
      SELECT id, ledger_id, id, printf('%020d', id), id, sha256 FROM electronic_voucher_files;
    INSERT INTO electronic_voucher_verifications (record_id, verification_status)
      SELECT id, column1 FROM (VALUES ('pending'), ('verified')), electronic_voucher_records;
    INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id)
      SELECT id, 'electronic_voucher', id FROM vouchers WHERE id % 3 > 0;
    COMMIT`)
}
