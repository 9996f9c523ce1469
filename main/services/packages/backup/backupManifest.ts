import type { DatabaseSync } from 'node:sqlite'
import type { PackageVerdict } from '../../../../shared/contracts/packages.ts'
import { USER_WALLPAPER_KEY } from '../../settings/wallpaperPreference.ts'
import type { FileMeasure } from '../packageFiles.ts'

export const LEDGER_BACKUP_VERSION = '2.1'
export const ATTACHMENTS_FOLDER = 'electronic-vouchers'
export const SETTINGS_ASSETS_FOLDER = 'settings-assets'

/** `checksum` and `fileSize` are those of the database file. */
export interface LedgerBackupManifest extends FileMeasure {
  schemaVersion: '2.0' | '2.1'
  packageType: 'ledger_backup'
  ledgerId: number | string
  ledgerName: string | null
  period: null
  fiscalYear: null
  createdAt: string
  databaseFile: string
  attachments: LedgerBackupAttachment[]
  /** Version 2.0 may lack it. */
  settingsAssets?: LedgerBackupSettingsAsset[]
}

export interface PackedFile extends FileMeasure {
  relativePath: string
}

export interface LedgerBackupAttachment extends PackedFile {
  originalName: string
  storedName: string
}

export interface LedgerBackupSettingsAsset extends PackedFile {
  ownerUsername: string
  kind: 'wallpaper'
}

export interface BackupArtifactPaths {
  backupPath: string
  manifestPath: string
}

export interface BackupValidationResult extends PackageVerdict {
  /** As it was read, whatever it holds; null when it was not. */
  manifest: unknown
}

/** The users who have a wallpaper of their own, by name, each with its path among the user data. */
export function listWallpaperOwners(db: DatabaseSync): { username: string; wallpaperPath: string }[] {
  return db
    .prepare(
      `SELECT username, value AS wallpaperPath FROM user_preferences JOIN users ON users.id = user_id
       WHERE key = ? AND trim(value) <> '' ORDER BY username`,
    )
    .all(USER_WALLPAPER_KEY) as { username: string; wallpaperPath: string }[]
}
