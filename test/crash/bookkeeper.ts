/*
 * Keeps books in a process that is meant to be killed at any moment. After the start it loops
 * without end over five vouchers and one import, and tells each once its work has returned. A
 * voucher goes through the application's commands; an import goes through the journal of file
 * operations, a staging folder, a snapshot and the switch of the database file. The caller
 * compares what was told with what the books hold afterwards.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import { listLedgersCommand } from '../../main/commands/ledgers/ledgerCommands.ts'
import { updateVoucherCommand } from '../../main/commands/vouchers/voucherCommands.ts'
import { auditedTransaction } from '../../main/database/auditedTransaction.ts'
import { closeDatabase, getDatabase, getDatabasePath } from '../../main/database/connection.ts'
import { withDatabaseSnapshot } from '../../main/database/databaseSnapshot.ts'
import { switchDatabaseFile } from '../../main/files/databaseSwitch/databaseFileSwitch.ts'
import { withDatabaseImportStaging } from '../../main/files/databaseSwitch/importStaging.ts'
import { withDatabaseReplacementLock } from '../../main/files/databaseSwitch/switchLock.ts'
import { treeDigest } from '../../main/files/fileTree.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { initializeDatabase, reopenDatabase } from '../../main/services/databaseStart/init.ts'
import { appendOperationLog } from '../../main/services/logs/appendOperationLog.ts'
import { fileOperationDatabaseRecovery } from '../../main/services/operations/fileOperationDatabaseRecovery.ts'
import { FileOperationJournal } from '../../main/services/operations/fileOperationJournal.ts'
import {
  type CommitCandidate,
  FileOperationLifecycle,
} from '../../main/services/operations/fileOperationLifecycle.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../support/books.ts'
import { identityOf } from '../support/features/operationBooks.ts'

/** Starts like the application, then books and imports until it is killed. Tells each thing once it is done. */
export async function keepBooks(tell: (done: string) => void): Promise<never> {
  initializeDatabase({ initialAdminPassword: 'crash' })
  for (;;) {
    // The number is told after book() has returned. A kill between the two leaves a voucher that
    // nobody was told of, which the test allows; the reverse order could tell of one that is not
    // there.
    for (let count = 0; count < 5; count += 1) tell(`voucher ${await book()}`)
    tell(`import ${importAttachment()}`)
  }
}

/** Enters a voucher and corrects it at once, as the administrator does at the screen. Answers its number. */
async function book(): Promise<number> {
  const db = getDatabase()
  const administrator = resolveSessionActor(db, issueSession(db, 1), 'cli')
  const context = createCommandContext({ actor: administrator })
  // A ledger is made only when the list is empty, so after a restart the work goes on in the first
  // one listed and its numbers continue.
  const [ledger] = await runCommand(context, listLedgersCommand)
  const ledgerId = ledger?.id ?? (await createTestLedger(context))
  const { voucherId, voucherNumber } = await saveTestVoucher(context, ledgerId)
  // Both sides get the voucher's own number as amount: voucher 7 ends with 7 debit and 7 credit.
  // The test counts a voucher as half if it has not exactly two entries or if their sums differ.
  await runCommand(context, updateVoucherCommand, {
    voucherId,
    ledgerId,
    voucherDate: '2026-01-31',
    entries: [
      { subjectCode: '1122', debitAmount: voucherNumber },
      { subjectCode: '6001', creditAmount: voucherNumber },
    ],
  })
  return voucherNumber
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
      // Brings what still stands in the write-ahead log into the database file and empties the
      // log, because it is this file that gets replaced.
      getDatabase().exec('PRAGMA wal_checkpoint(TRUNCATE)')
      withDatabaseImportStaging(databasePath, (staging) => {
        const preparedPath = join(staging, 'assets')
        mkdirSync(preparedPath)
        // The operation's id is the content, so the attachment of each import has a digest of its
        // own.
        writeFileSync(join(preparedPath, 'invoice.pdf'), operationId)
        withDatabaseSnapshot(databasePath, (candidatePath) => {
          writeCandidate(candidatePath, operationId, commitCandidate)
          const assetPath = join(dirname(databasePath), 'import-assets', operationId)
          const assetDigest = treeDigest(preparedPath)
          // Saves the plan a second time, now with the place of the attachments and their digest.
          // This has to happen before the switch: after a kill during it, the journal is what
          // tells which folder belongs to the operation.
          journal.saveRecoveryPlan(lease, operationId, { ...plan, assetPath, assetDigest })
          // The switch puts another file under this path, so the connection to the old one is
          // given up first; reopenDatabase() then opens the new file.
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

/**
 * Writes the log entry of the import and the commit of the operation in one transaction, so the
 * candidate holds both or neither. The log entry is also what the test later reads as proof that
 * the import took place.
 */
function writeCandidate(path: string, operationId: string, commitCandidate: CommitCandidate): void {
  const candidate = new DatabaseSync(path)
  auditedTransaction(candidate, () => {
    appendOperationLog(candidate, { module: 'backup', action: 'import', targetId: operationId })
    commitCandidate(candidate, { operationId })
  })
  // Leaving write-ahead mode makes the candidate one self-contained file. The switch is given a
  // single path, and rows still in a separate log would be left behind.
  candidate.exec('PRAGMA wal_checkpoint(TRUNCATE); PRAGMA journal_mode = DELETE')
  candidate.close()
}
