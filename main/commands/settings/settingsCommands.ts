import type { RuntimeDefaults } from '../../../shared/contracts/requests/settings.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { DEFAULT_WALLPAPER_STATE, type WallpaperState } from '../../../shared/wallpaper.ts'
import { type CommandError, invalid } from '../../runtime/commandError.ts'
import { getRuntimeDefaults } from '../../services/settings/runtimeDefaults.ts'
import { listUserPreferences, updateUserPreferences } from '../../services/settings/userPreferences.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandActor } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'

/** Names a picture among the user's data, which goes into every backup: only the wallpaper itself may set it. */
const USER_WALLPAPER_KEY = 'custom_wallpaper_relative_path'

export const getRuntimeDefaultsCommand: Command<RuntimeDefaults> = (context) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return getRuntimeDefaults(context.db)
  })

export const getUserPreferencesCommand: Command<Record<string, string>> = (context) =>
  withCommandResult(context, () => listUserPreferences(context.db, requireCommandActor(context.actor).id))

export const setUserPreferencesCommand: Command<{ updatedKeys: string[] }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { id } = requireCommandActor(context.actor)
    const updatedKeys = updateUserPreferences(context.db, id, readPreferences(payload))
    if (updatedKeys.length > 0) {
      appendActorOperationLog(context, {
        module: 'settings',
        action: 'set_user_preferences',
        targetType: 'user_preference',
        targetId: id,
        details: { updatedKeys },
      })
    }
    return { updatedKeys }
  })

export const getWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return DEFAULT_WALLPAPER_STATE
  })

export const getLoginWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return DEFAULT_WALLPAPER_STATE
  })

/** The same for the sign-in screen, before anybody has signed in. */
export const getPublicLoginWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult({ ...context, actor: null }, () => DEFAULT_WALLPAPER_STATE)

/** A preference that is taken back becomes an empty text. */
function readPreferences(payload: unknown): Record<string, string> {
  const preferences = isRecord(payload) ? (payload.preferences ?? {}) : payload
  if (!isRecord(preferences)) throw new Error('preferences 必须为偏好名称与文本的对应表')
  return Object.fromEntries(
    Object.entries(preferences).map(([key, value]) => {
      if (key === USER_WALLPAPER_KEY) throw invalidPreference(key, '只能通过壁纸功能修改')
      if (value != null && typeof value !== 'string') throw invalidPreference(key, '必须为文本')
      return [key, value ?? '']
    }),
  )
}

function invalidPreference(key: string, reason: string): CommandError {
  return invalid(`偏好 ${key} ${reason}`, { key })
}
