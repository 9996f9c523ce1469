import type { DatabaseSync } from 'node:sqlite'
import { listElectronicVouchersCommand } from '../../main/commands/electronicVouchers/electronicVoucherCommands.ts'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import { createNodeRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { runCommand } from '../../test/support/books.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './largeBooks.ts'
import { median } from './median.ts'

const BARE_LIST = `SELECT r.*, f.original_name, f.stored_path, f.sha256, f.file_size,
    (SELECT voucher_id FROM voucher_source_links WHERE source_type = 'electronic_voucher' AND source_record_id = r.id),
    (SELECT verification_status FROM electronic_voucher_verifications WHERE record_id = r.id ORDER BY id DESC LIMIT 1)
  FROM electronic_voucher_records r JOIN electronic_voucher_files f ON f.id = r.file_id
  WHERE r.ledger_id = 1 ORDER BY r.id DESC`

/** The list of one ledger's documents, in turn with the one statement that reads them. */
export async function run(): Promise<Measurement[]> {
  const db = openLargeBooks()
  insertDocuments(db)
  const actor = resolveSessionActor(db, issueSession(db, 1), 'cli')
  const context = createCommandContext({ db, runtime: createNodeRuntimeContext(), actor })
  const bareList = db.prepare(BARE_LIST)
  const steps = {
    bare: () => bareList.all(),
    command: () => runCommand(context, listElectronicVouchersCommand, { ledgerId: 1 }),
  }
  const times = { bare: [] as number[], command: [] as number[] }
  for (let round = 0; round < 15; round += 1) {
    for (const step of ['bare', 'command'] as const) {
      const startedAt = performance.now()
      const rows = await steps[step]()
      times[step].push(performance.now() - startedAt)
      if (rows.length !== 20_000) throw new Error(`${step} has listed ${rows.length} documents`)
    }
  }
  const [ms, bareMs] = [median(times.command), median(times.bare)]
  const name = 'listing 20,000 electronic vouchers among 200,000, beside the bare statement'
  return [{ name, ratio: ms / bareMs, limit: 1.5, detail: `${ms.toFixed(0)} ms / ${bareMs.toFixed(0)} ms` }]
}

/** Ten ledgers take turns. Every document has two verifications, and two of three are linked. */
function insertDocuments(db: DatabaseSync): void {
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
