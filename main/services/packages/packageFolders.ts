// The keys under which the settings remember where the user last went.

export const BACKUP_CREATE_LAST_DIR_KEY = 'backup_create_last_dir'
export const BACKUP_IMPORT_LAST_DIR_KEY = 'backup_import_last_dir'
export const BACKUP_RESTORE_LAST_DIR_KEY = 'backup_restore_last_dir'
/** Older releases kept one folder for all three. Read, never written. */
export const BACKUP_LAST_DIR_LEGACY_KEY = 'backup_last_dir'
export const ARCHIVE_LAST_DIR_KEY = 'archive_export_last_dir'
