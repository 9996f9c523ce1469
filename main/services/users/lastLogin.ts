/*
 * Keeps the id of one user as text in the system settings and reads it back as a number, both
 * under the same key.
 */
import type { DatabaseSync } from 'node:sqlite'
import { isPositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { findSystemSetting, writeSystemSetting } from '../settings/systemSettings.ts'

export const LAST_LOGIN_USER_ID_KEY = 'last_login_user_id'

/** The sign-in screen shows this user's wallpaper before anybody has signed in. */
export function setLastLoginUserId(db: DatabaseSync, userId: number): void {
  writeSystemSetting(db, LAST_LOGIN_USER_ID_KEY, String(userId))
}

export function findLastLoginUserId(db: DatabaseSync): number | undefined {
  // Text such as 'abc' becomes NaN and '0' becomes 0; both then count as no user.
  const userId = Number(findSystemSetting(db, LAST_LOGIN_USER_ID_KEY))
  return isPositiveInteger(userId) ? userId : undefined
}
