/*
 * Reads and changes system parameters, one key per request, and the acting user's own preferences,
 * several per request. Parameters need the permission `system_settings`, while the runtime
 * defaults and the preferences need only an actor. The user id comes from the actor and not from
 * the payload, so a request reaches the sender's preferences alone. Both changes write a log row
 * only if the service reports that something changed.
 */
import type { RuntimeDefaults, SavedSystemParam } from '../../../shared/contracts/requests/settings.ts'
import { fieldsOf, isRecord } from '../../../shared/isRecord.ts'
import { isSystemParamKey, type SystemParamSnapshot } from '../../../shared/settings/systemParams.ts'
import { type CommandError, invalid } from '../../runtime/commandError.ts'
import {
  getRuntimeDefaultsSnapshot,
  getSystemParamSnapshot,
  updateSystemParam,
} from '../../services/settings/systemParams.ts'
import { listUserPreferences, updateUserPreferences } from '../../services/settings/userPreferences.ts'
import { USER_WALLPAPER_KEY } from '../../services/settings/wallpaperPreference.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandActor, requireCommandPermission } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import { logPreferenceChange } from './preferenceLog.ts'

export const getSystemParamsCommand: Command<SystemParamSnapshot> = (context) =>
  withCommandResult(context, () => {
    requireCommandPermission(context.actor, 'system_settings')
    return getSystemParamSnapshot(context.db)
  })

export const setSystemParamCommand: Command<SavedSystemParam> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandPermission(context.actor, 'system_settings')
    const { key, value } = fieldsOf(payload)
    // Past this guard `key` is one of the known parameter names, as the update requires; a missing
    // key gets a placeholder in the message.
    if (!isSystemParamKey(key)) throw new Error(`不支持修改系统参数：${key ?? '（未提供 key）'}`)
    const { previousValue, nextValue, changed } = updateSystemParam(context.db, key, value)
    if (changed) {
      appendActorOperationLog(context, {
        module: 'settings',
        action: 'set_system_param',
        targetType: 'system_setting',
        targetId: key,
        details: { key, previousValue, nextValue },
      })
    }
    // The answer carries the value that the service reports, not the one in the payload.
    return { key, value: nextValue, changed }
  })

export const getRuntimeDefaultsCommand: Command<RuntimeDefaults> = (context) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return getRuntimeDefaultsSnapshot(context.db)
  })

export const getUserPreferencesCommand: Command<Record<string, string>> = (context) =>
  withCommandResult(context, () => listUserPreferences(context.db, requireCommandActor(context.actor).id))

export const setUserPreferencesCommand: Command<{ updatedKeys: string[] }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { id } = requireCommandActor(context.actor)
    // `readPreferences` has checked the whole payload before the update begins, so one wrong entry
    // refuses the request with nothing written.
    const updatedKeys = updateUserPreferences(context.db, id, readPreferences(payload))
    if (updatedKeys.length > 0) logPreferenceChange(context, 'set_user_preferences', { updatedKeys })
    return { updatedKeys }
  })

/** A preference that is taken back becomes an empty text. */
function readPreferences(payload: unknown): Record<string, string> {
  // A record without `preferences` counts as an empty change; a payload that is no record is
  // passed on and refused by the next check.
  const preferences = isRecord(payload) ? (payload.preferences ?? {}) : payload
  if (!isRecord(preferences)) throw new Error('preferences 必须为偏好名称与文本的对应表')
  return Object.fromEntries(
    Object.entries(preferences).map(([key, value]) => {
      // The file that it names goes into every backup.
      if (key === USER_WALLPAPER_KEY) throw invalidPreference(key, '只能通过壁纸功能修改')
      // Null and undefined pass here and become an empty text below: `{ a: null, b: 'x' }` gives
      // `{ a: '', b: 'x' }`, while `{ a: 3 }` is refused.
      if (value != null && typeof value !== 'string') throw invalidPreference(key, '必须为文本')
      return [key, value ?? '']
    }),
  )
}

/**
 * The key is also given apart from the message, so a caller needn't parse the text to find the
 * entry.
 */
function invalidPreference(key: string, reason: string): CommandError {
  return invalid(`偏好 ${key} ${reason}`, { key })
}
