import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { closeDatabase, getDatabase, getDatabasePath } from '../../main/database/connection.ts'
import { withDatabaseSnapshot } from '../../main/database/databaseSnapshot.ts'
import { initializeDatabase, reopenDatabase } from '../../main/database/init.ts'
import { auditedTransaction } from '../../main/services/auditedTransaction.ts'
import { switchDatabaseFile } from '../../main/services/files/databaseFileSwitch.ts'
import { treeDigest } from '../../main/services/files/fileTree.ts'
import { withDatabaseImportStaging } from '../../main/services/files/importStaging.ts'
import { withDatabaseReplacementLock } from '../../main/services/files/switchLock.ts'
import { appendOperationLog } from '../../main/services/logs/appendOperationLog.ts'
import { fileOperationDatabaseRecovery } from '../../main/services/operations/fileOperationDatabaseRecovery.ts'
import { FileOperationJournal } from '../../main/services/operations/fileOperationJournal.ts'
import {
  type CommitCandidate,
  FileOperationLifecycle,
} from '../../main/services/operations/fileOperationLifecycle.ts'
import { identityOf } from '../support/operationBooks.ts'

/** Starts like the application, then books and imports until it is killed. Tells each thing once it is done. */
export function keepBooks(tell: (done: string) => void): never {
  initializeDatabase({ initialAdminPassword: 'crash' })
  for (;;) {
    for (let count = 0; count < 5; count += 1) tell(`voucher ${book(getDatabase())}`)
    tell(`import ${importAttachment()}`)
  }
}

/** One voucher with two entries that balance. */
function book(db: DatabaseSync): number {
  return auditedTransaction(db, () => {
    db.exec(`INSERT OR IGNORE INTO ledgers (id, name, start_period, current_period)
      VALUES (1, '甲公司', '2026-01', '2026-01')`)
    const { number } = db
      .prepare('SELECT coalesce(max(voucher_number), 0) + 1 AS number FROM vouchers')
      .get() as { number: number }
    const { lastInsertRowid: voucherId } = db
      .prepare(
        `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number)
         VALUES (1, '2026-01', '2026-01-31', ?)`,
      )
      .run(number)
    const insertEntry = db.prepare(
      'INSERT INTO voucher_entries (voucher_id, subject_code, debit_amount, credit_amount) VALUES (?, ?, ?, ?)',
    )
    insertEntry.run(voucherId, '1001', number, 0)
    insertEntry.run(voucherId, '6001', 0, number)
    return number
  })
}

/** Replaces the whole file of the books by a copy with one more row, together with a new attachment. */
function importAttachment(): string {
  const databasePath = getDatabasePath()
  const operationId = randomUUID()
  const journal = new FileOperationJournal(databasePath)
  const replace = (
    commitCandidate: CommitCandidate,
    lease: Parameters<FileOperationJournal['saveRecoveryPlan']>[0],
  ) =>
    withDatabaseReplacementLock(databasePath, () => {
      const plan = { targetPath: databasePath }
      journal.saveRecoveryPlan(lease, operationId, plan)
      getDatabase().exec('PRAGMA wal_checkpoint(TRUNCATE)')
      withDatabaseImportStaging(databasePath, (staging) => {
        const preparedPath = join(staging, 'assets')
        mkdirSync(preparedPath)
        writeFileSync(join(preparedPath, 'invoice.pdf'), operationId)
        withDatabaseSnapshot(databasePath, (candidatePath) => {
          writeCandidate(candidatePath, operationId, commitCandidate)
          const assetPath = join(dirname(databasePath), 'import-assets', operationId)
          const assetDigest = treeDigest(preparedPath)
          journal.saveRecoveryPlan(lease, operationId, { ...plan, assetPath, assetDigest })
          closeDatabase()
          switchDatabaseFile(candidatePath, databasePath, { preparedPath, generation: operationId })
        })
      })
      reopenDatabase()
    })
  try {
    new FileOperationLifecycle(journal, getDatabase()).executeReplacement(
      identityOf({ operationId, kind: 'backup_import' }),
      fileOperationDatabaseRecovery,
      (...values) => void replace(...values),
      reopenDatabase,
    )
    return operationId
  } finally {
    journal.close()
  }
}

function writeCandidate(path: string, operationId: string, commitCandidate: CommitCandidate): void {
  const candidate = new DatabaseSync(path)
  auditedTransaction(candidate, () => {
    appendOperationLog(candidate, { module: 'backup', action: 'import', targetId: operationId })
    commitCandidate(candidate, { operationId })
  })
  candidate.exec('PRAGMA wal_checkpoint(TRUNCATE); PRAGMA journal_mode = DELETE')
  candidate.close()
}
