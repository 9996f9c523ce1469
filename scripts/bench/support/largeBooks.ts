import { constants, copyFileSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../../../main/database/schema.ts'
import { seedCashFlowItemsForLedger, seedSubjectsForLedger } from '../../../main/database/seed/index.ts'
import { seedSystem } from '../../../main/services/databaseStart/systemSeed.ts'
import { createBenchFolder } from './benchFolder.ts'

export interface LargeBooks {
  /** The application-data folder of a development run that finds these books. */
  appDataPath: string
  databasePath: string
}

/** Counted up when other books are generated, so that a cached file is not taken for them. */
const REVISION = 1

/**
 * A connection to books with one ledger (id 1): ten months from 2026-01 with 20,000 vouchers each, numbered
 * from 1 and posted but for the last month, and 1,000,000 entries. The administrator's password is "bench".
 */
export function openLargeBooks(): DatabaseSync {
  const db = new DatabaseSync(copyLargeBooks().databasePath, { timeout: 5000 })
  db.exec('PRAGMA foreign_keys = ON; PRAGMA synchronous = FULL')
  return db
}

/** A copy of these books for the caller alone; it goes when the process ends. */
export function copyLargeBooks(): LargeBooks {
  const appDataPath = createBenchFolder()
  const userDataPath = join(appDataPath, 'zelk-app-dev')
  const databasePath = join(userDataPath, 'zelk-accounting.db')
  mkdirSync(userDataPath)
  copyFileSync(requireGeneratedBooks(), databasePath, constants.COPYFILE_FICLONE)
  return { appDataPath, databasePath }
}

function requireGeneratedBooks(): string {
  const path = join(tmpdir(), `zelk-bench-books-${CURRENT_SCHEMA_VERSION}.${REVISION}.db`)
  if (existsSync(path)) return path
  const unfinishedPath = `${path}.${process.pid}`
  rmSync(unfinishedPath, { force: true })
  const db = new DatabaseSync(unfinishedPath)
  db.exec('PRAGMA synchronous = OFF; PRAGMA journal_mode = OFF')
  createCurrentSchema(db)
  db.exec(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION}; BEGIN`)
  seedSystem(db, { initialAdminPassword: 'bench' })
  writeLedger(db)
  writeVouchers(db)
  db.exec('COMMIT; PRAGMA journal_mode = WAL')
  db.close()
  renameSync(unfinishedPath, path)
  return path
}

function writeLedger(db: DatabaseSync): void {
  db.exec(`INSERT INTO ledgers (id, name, start_period, current_period)
    VALUES (1, '大型账套', '2026-01', '2026-10')`)
  seedSubjectsForLedger(db, 1)
  seedCashFlowItemsForLedger(db, 1)
}

/** Each voucher has four debit entries on changing subjects and one credit entry over their sum. */
function writeVouchers(db: DatabaseSync): void {
  db.exec(`
    CREATE TEMP TABLE leaves AS
      SELECT row_number() OVER (ORDER BY code) - 1 AS position, code FROM subjects AS subject
      WHERE NOT EXISTS (SELECT 1 FROM subjects WHERE parent_code = subject.code);
    CREATE TEMP TABLE places AS SELECT count(*) AS leaf_count FROM leaves;
    CREATE UNIQUE INDEX temp.leaf_positions ON leaves (position);

    WITH RECURSIVE numbers (n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n < 199999)
    INSERT INTO vouchers
      (id, ledger_id, period, voucher_date, voucher_number, status, creator_id, auditor_id, bookkeeper_id)
    SELECT n + 1, 1, printf('2026-%02d', 1 + n / 20000),
      printf('2026-%02d-%02d', 1 + n / 20000, 1 + n % 20000 / 715), 1 + n % 20000,
      iif(n < 180000, 2, 0), 1, iif(n < 180000, 1, NULL), iif(n < 180000, 1, NULL)
    FROM numbers;

    INSERT INTO periods (ledger_id, period) SELECT DISTINCT 1, period FROM vouchers;

    WITH RECURSIVE lines (line) AS (SELECT 0 UNION ALL SELECT line + 1 FROM lines WHERE line < 4)
    INSERT INTO voucher_entries (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount)
    SELECT id, line, printf('支付第%d号供应商货款', id % 997), code,
      iif(line < 4, id * 100 + line, 0), iif(line = 4, id * 400 + 6, 0)
    FROM vouchers, lines, places, leaves
    WHERE position = (id * 7 + line * 13) % leaf_count
    ORDER BY id, line`)
}
