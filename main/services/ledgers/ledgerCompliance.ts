import type { DatabaseSync } from 'node:sqlite'
import type { LedgerDeletionRisk } from '../../../shared/contracts/requests/ledger.ts'

/** Backups and archives whose content has been checked. They stay listed when their ledger is deleted. */
export function getLedgerDeletionPrerequisites(
  db: DatabaseSync,
  ledgerId: number,
): Pick<LedgerDeletionRisk, 'validatedBackupCount' | 'validatedArchiveCount'> {
  const countValidated = (table: 'backup_packages' | 'archive_exports') => {
    const query = db.prepare(
      `SELECT COUNT(*) AS count FROM ${table} WHERE ledger_id = ? AND status = 'validated'`,
    )
    return Number(query.get(ledgerId)?.count)
  }
  return {
    validatedBackupCount: countValidated('backup_packages'),
    validatedArchiveCount: countValidated('archive_exports'),
  }
}

export function getLedgerDeletionRiskSnapshot(db: DatabaseSync, ledgerId: number): LedgerDeletionRisk {
  const counts = getLedgerDeletionPrerequisites(db, ledgerId)
  return {
    ...counts,
    missingValidatedBackup: counts.validatedBackupCount === 0,
    missingValidatedArchive: counts.validatedArchiveCount === 0,
  }
}
