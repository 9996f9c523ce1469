import type { DatabaseSync } from 'node:sqlite'
import type { LedgerDeletionRisk } from '../../../shared/contracts/requests/ledger.ts'

/** Counts the backups and archives whose content has been checked. They stay listed when their ledger is deleted. */
export function getLedgerDeletionRiskSnapshot(db: DatabaseSync, ledgerId: number): LedgerDeletionRisk {
  const countValidated = (table: 'backup_packages' | 'archive_exports') => {
    const query = db.prepare(
      `SELECT COUNT(*) AS count FROM ${table} WHERE ledger_id = ? AND status = 'validated'`,
    )
    return Number(query.get(ledgerId)?.count)
  }
  const validatedBackupCount = countValidated('backup_packages')
  const validatedArchiveCount = countValidated('archive_exports')
  return {
    validatedBackupCount,
    validatedArchiveCount,
    missingValidatedBackup: validatedBackupCount === 0,
    missingValidatedArchive: validatedArchiveCount === 0,
  }
}
