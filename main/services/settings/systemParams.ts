/*
 * Reads the system parameters as a snapshot and saves single ones, with the shared module deciding
 * how a stored text is read and how a new value is written.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { RuntimeDefaults } from '../../../shared/contracts/requests/settings.ts'
import {
  normalizeSystemParamValue,
  RUNTIME_DEFAULT_KEYS,
  readSystemParams,
  type SystemParamKey,
  type SystemParamSnapshot,
} from '../../../shared/settings/systemParams.ts'
import { findSystemSetting, writeSystemSetting } from './systemSettings.ts'

export function getSystemParamSnapshot(db: DatabaseSync): SystemParamSnapshot {
  // Passes a lookup instead of values: the shared reader asks for the keys it wants and gets
  // undefined for one without a row.
  return readSystemParams((key) => findSystemSetting(db, key))
}

export function getRuntimeDefaultsSnapshot(db: DatabaseSync): RuntimeDefaults {
  const snapshot = getSystemParamSnapshot(db)
  // Object.fromEntries loses the key names, so the cast holds only while RUNTIME_DEFAULT_KEYS
  // covers RuntimeDefaults.
  return Object.fromEntries(RUNTIME_DEFAULT_KEYS.map((key) => [key, snapshot[key]])) as RuntimeDefaults
}

/** Compares with the text as it is stored: a first save counts as a change, also at the default. */
export function updateSystemParam(
  db: DatabaseSync,
  key: SystemParamKey,
  value: unknown,
): { previousValue: string | null; nextValue: string; changed: boolean } {
  const previousValue = findSystemSetting(db, key) ?? null
  const nextValue = normalizeSystemParamValue(key, value)
  const changed = previousValue !== nextValue
  if (changed) writeSystemSetting(db, key, nextValue)
  return { previousValue, nextValue, changed }
}
