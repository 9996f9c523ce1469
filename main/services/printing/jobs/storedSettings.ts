/*
 * Keeps print settings per user and kind of book among the user's preferences, as JSON text under
 * the key built here.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { PrintOrientation, PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import { parseJson } from '../../../../shared/parseJson.ts'
import { listUserPreferences, updateUserPreferences } from '../../settings/userPreferences.ts'
import { normalizePrintPreviewSettings } from '../printSettings.ts'
import type { PrintJob } from './printJob.ts'

// How a user last printed a kind of book. Statements and vouchers always start from their own settings.

type Owner = Pick<PrintJob, 'createdBy' | 'preferenceKey'>

export function getPreviewPreferenceKey(bookType: string | null): string | null {
  // An empty book type yields no key either, just like null.
  return bookType ? `book_print_settings_${bookType}` : null
}

export function loadPersistedPreviewSettings(
  db: DatabaseSync,
  { createdBy, preferenceKey }: Owner,
  fallbackOrientation: PrintOrientation,
): PrintPreviewSettings {
  // Without a key the preferences are not read at all. Whatever was found is normalised before
  // use, with the given orientation to fall back on.
  const stored = preferenceKey && listUserPreferences(db, createdBy)[preferenceKey]
  return normalizePrintPreviewSettings(parseJson(stored ?? ''), fallbackOrientation)
}

export function persistPreviewSettings(
  db: DatabaseSync,
  { createdBy, preferenceKey }: Owner,
  settings: PrintPreviewSettings,
): void {
  // A job without a key leaves the preferences untouched.
  if (preferenceKey) updateUserPreferences(db, createdBy, { [preferenceKey]: JSON.stringify(settings) })
}
