/*
 * Takes a backup creation, a backup deletion or an audit log export through the file operation
 * lifecycle, on the files of a given folder. The kind of the identity picks a recovery handler and
 * the function that prepares the work; both go to the lifecycle together with a step that writes
 * the operation log. The callback `reach` is called just before that log entry and again at the
 * start of completion, so a test can look at the state or break off there. The journal lives only
 * as long as one run.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { appendOperationLog } from '../../../main/services/logs/appendOperationLog.ts'
import {
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from '../../../main/services/operations/fileOperationArtifact.ts'
import {
  fileOperationDeletionRecovery,
  prepareFileOperationDeletion,
} from '../../../main/services/operations/fileOperationDeletion.ts'
import {
  fileOperationFileExportRecovery,
  prepareFileOperationFileExport,
} from '../../../main/services/operations/fileOperationFileExport.ts'
import { FileOperationJournal } from '../../../main/services/operations/fileOperationJournal.ts'
import type { FileOperationLease } from '../../../main/services/operations/fileOperationLease.ts'
import { FileOperationLifecycle } from '../../../main/services/operations/fileOperationLifecycle.ts'
import type { FileOperationHandler } from '../../../main/services/operations/fileOperationReconciliation.ts'
import type { FileOperationIdentity } from '../../../main/services/operations/fileOperationRecord.ts'

export type TestOperationKind = 'backup_create' | 'backup_delete' | 'audit_log_export'
type Prepare = (journal: FileOperationJournal, lease: FileOperationLease, id: string, folder: string) => void

/**
 * Each handler stands with the preparation of the same kind of operation, since it is the handler
 * that completes what was prepared. Keep the pairs together when adding a kind.
 */
const OPERATIONS: Record<TestOperationKind, [FileOperationHandler, Prepare]> = {
  backup_create: [
    fileOperationArtifactRecovery,
    (journal, lease, id, folder) => prepareFileOperationArtifact(journal, lease, id, folder, writePackage),
  ],
  backup_delete: [
    fileOperationDeletionRecovery,
    (journal, lease, id, folder) => {
      // The same two paths that `writePackage` creates, so the folder must have been filled before
      // a deletion runs.
      const targets = [join(folder, 'manifest.json'), join(folder, 'package')]
      prepareFileOperationDeletion(journal, lease, id, targets, folder)
    },
  ],
  audit_log_export: [
    fileOperationFileExportRecovery,
    (journal, lease, id, folder) =>
      prepareFileOperationFileExport(journal, lease, id, join(folder, 'log.csv'), '编号'),
  ],
}

/** Two files as a backup has them: what a creation writes, and what a deletion finds. */
export function writePackage(folder: string): void {
  // With `recursive` this also creates the folder itself, and doesn't mind one that exists.
  mkdirSync(join(folder, 'package'), { recursive: true })
  writeFileSync(join(folder, 'package/books.db'), 'books')
  writeFileSync(join(folder, 'manifest.json'), '{}')
}

/** Runs one operation on the files of a folder and logs it under its id; tells when it reaches a moment. */
export function runTestOperation(
  db: DatabaseSync,
  identity: FileOperationIdentity,
  folder: string,
  reach: (moment: 'prepared' | 'committed') => void = () => undefined,
): void {
  const { operationId: targetId, kind } = identity
  // The cast checks nothing: an identity of a kind without an entry fails here, before a journal
  // is opened.
  const [handler, prepare] = OPERATIONS[kind as TestOperationKind]
  // The journal goes by the path of the database. A database in memory has no location, so the
  // tests need one in a file.
  const journal = new FileOperationJournal(db.location()!)
  try {
    new FileOperationLifecycle(journal, db).execute(
      identity,
      {
        ...handler,
        // Standing after the spread, this replaces the handler's own completion and calls it in
        // turn. When `reach` throws, the handler's part doesn't run.
        complete(record, savePlan) {
          reach('committed')
          handler.complete?.(record, savePlan)
        },
      },
      (lease) => prepare(journal, lease, targetId, folder),
      () => {
        // Called before the log entry is written, so a throw here leaves none from this run.
        reach('prepared')
        return { logId: appendOperationLog(db, { module: 'backup', action: kind, targetId }) }
      },
    )
  } finally {
    // Also reached when `reach` throws, so a broken-off run doesn't keep the journal open.
    journal.close()
  }
}
