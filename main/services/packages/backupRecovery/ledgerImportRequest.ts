import type { DatabaseSync } from 'node:sqlite'
import type { LedgerImportResult } from '../../../../shared/contracts/requests/backup.ts'
import type { BackupArtifactPaths } from '../backup/backupManifest.ts'

export interface LedgerImportRequest extends BackupArtifactPaths {
  /** The file of the books. */
  targetPath: string
  /** The folder of the electronic vouchers; the user data lie around it. */
  attachmentRootDir: string
  operatorUserId: number
  /**
   * Only an administrator's import takes the package's grants, settings and preferences. Anybody else is granted the new
   * ledger.
   */
  operatorIsAdmin: boolean
  /** Names the folder of the imported files. */
  operationId?: string
  /** The digest that the manifest had when the import was planned. */
  expectedManifestDigest?: string
  /** Closes this process's connection, once the package has proved sound and before the books are copied. */
  closeBooks?(): void
  /** Runs in the copy's transaction, just before it commits. */
  appendImportLog?(db: DatabaseSync, result: LedgerImportResult): void
  /** Runs last before the copy takes the place of the books. */
  preparedAssets?(folders: ImportAssetFolders): void
}

export interface ImportAssetFolders {
  /** Where the attachments and wallpapers are gathered. */
  stagedAssets: string
  /** Where the switch will put that folder; the books name its files there. */
  finalAssets: string
}
