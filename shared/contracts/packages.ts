// What backups and archives have in common.

/** The outcome of the latest validation; `generated` before the first. */
export type PackageStatus = 'generated' | 'validated' | 'failed'

/** The refusal of a folder that neither is a backup nor holds one. */
export const NO_BACKUP_IN_FOLDER_MESSAGE = '所选目录中未找到备份包'

export interface PackageRow {
  /** A higher id is a newer record. */
  id: number
  /** Records outlive their ledger. */
  ledger_id: number
  status: PackageStatus
  created_by: number | null
  /** Local time, as is `validated_at`. */
  created_at: string
  /** The time of the latest validation that succeeded. */
  validated_at: string | null
}

export interface PackageVerdict {
  valid: boolean
  /** Null when the check ended before it had read the file. */
  actualChecksum: string | null
  /** The first defect that was found. */
  error?: string
}

/** `success` is the verdict. Without `valid` the validation did not run. */
export interface PackageValidationReply extends Partial<PackageVerdict> {
  success: boolean
  errorCode?: string
  errorDetails?: Record<string, unknown> | null
}

export interface PackageDeletionRequest {
  /** Lets a record be deleted whose package is gone. */
  deleteRecordOnly?: boolean
  operationId?: string
}

export interface PackageDeletion {
  operationId: string
  deletedPhysicalPackage: boolean
  deletedPaths: string[]
  /** What lay in the package's folder and is not its own. */
  keptPaths: string[]
  /** The package's list of its documents is not there, so that some of them may be among `keptPaths`. */
  isListMissing: boolean
  packagePath: string
}

export type PackageDeletionReply =
  | ({ success: true } & Omit<PackageDeletion, 'packagePath'>)
  | {
      success: false
      error?: string
      errorCode?: string
      errorDetails?: Record<string, unknown> | null
      /** The package is gone: ask the user, then send the request again with `deleteRecordOnly`. */
      requiresRecordDeletionConfirmation: boolean
      missingPhysicalPackage: boolean
      /** Where it was looked for. */
      packagePath?: string
    }
