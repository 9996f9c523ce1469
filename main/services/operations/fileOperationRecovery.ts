/*
 * Picks, for each kind of file operation, the handler that checks, finishes or undoes its files,
 * and runs them over the operations still unsettled in the journal opened for the given database.
 * One that cannot be settled is counted as manual and does not stop the others.
 */
import type { DatabaseSync } from 'node:sqlite'
import { fileOperationArtifactRecovery } from './fileOperationArtifact.ts'
import { fileOperationDatabaseRecovery } from './fileOperationDatabaseRecovery.ts'
import { fileOperationDeletionRecovery } from './fileOperationDeletion.ts'
import { fileOperationFileExportRecovery } from './fileOperationFileExport.ts'
import { FileOperationJournal } from './fileOperationJournal.ts'
import { FileOperationLifecycle, type RecoveryCounts } from './fileOperationLifecycle.ts'
import type { FileOperationHandler } from './fileOperationReconciliation.ts'
import type { FileOperationKind } from './fileOperationRecord.ts'

/**
 * The Record type makes the compiler demand a handler for every known kind; a journal entry of
 * another kind is marked recovery_required.
 */
const HANDLERS: Record<FileOperationKind, FileOperationHandler> = {
  backup_create: fileOperationArtifactRecovery,
  archive_export: fileOperationArtifactRecovery,
  electronic_voucher_import: fileOperationArtifactRecovery,
  backup_restore: fileOperationDatabaseRecovery,
  backup_import: fileOperationDatabaseRecovery,
  backup_delete: fileOperationDeletionRecovery,
  archive_delete: fileOperationDeletionRecovery,
  audit_log_export: fileOperationFileExportRecovery,
}

/** Settles the file operations that earlier processes were killed in. Runs whenever the books are opened. */
export function recoverPendingFileOperations(db: DatabaseSync): RecoveryCounts {
  const journal = new FileOperationJournal(db.location() ?? '')
  try {
    // Throws when db is already inside a transaction; the journal is closed even then.
    return new FileOperationLifecycle(journal, db).recoverPending(HANDLERS)
  } finally {
    journal.close()
  }
}
