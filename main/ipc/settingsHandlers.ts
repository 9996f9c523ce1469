/*
 * Registers the settings requests: parameters, defaults and preferences here, log folders,
 * wallpaper and templates through their own functions. Reads and `settings:setPreferences` reject
 * the call when the command fails. `settings:setSystemParam` answers such a failure with a reply
 * that holds the message.
 */
import {
  getRuntimeDefaultsCommand,
  getSystemParamsCommand,
  getUserPreferencesCommand,
  setSystemParamCommand,
  setUserPreferencesCommand,
} from '../commands/settings/settingsCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { toErrorReply } from './replies.ts'
import { registerLogFolderHandlers } from './settingsLogHandlers.ts'
import { handleSettingsRead, unwrapSettingsResult } from './settingsReplies.ts'
import { registerWallpaperHandlers } from './settingsWallpaperHandlers.ts'
import { registerTemplateHandlers } from './templateHandlers.ts'
import { handleInvoke } from './typedInvoke.ts'
import { createCommandContextFromEvent, requirePermission } from './windowSessions.ts'

export function registerSettingsHandlers(services: IpcServices): void {
  handleSettingsRead(services, 'settings:systemParams', (context) => getSystemParamsCommand(context))
  handleSettingsRead(services, 'settings:runtimeDefaults', (context) => getRuntimeDefaultsCommand(context))
  handleSettingsRead(services, 'settings:preferences', (context) => getUserPreferencesCommand(context))
  // The preferences are passed on as they came, wrapped in one field, so judging their shape is
  // left to the command.
  handleInvoke(services, 'settings:setPreferences', async (event, preferences) => {
    const context = createCommandContextFromEvent(services, event)
    unwrapSettingsResult(await setUserPreferencesCommand(context, { preferences }))
    return { success: true as const }
  })
  handleInvoke(services, 'settings:setSystemParam', async (event, key, value) => {
    // A missing permission rejects the call, because nothing here catches what this throws; the
    // failures of the command below are replied instead.
    requirePermission(services, event, 'system_settings')
    const result = await setSystemParamCommand(createCommandContextFromEvent(services, event), { key, value })
    if (result.status === 'success') return { success: true as const, ...result.data }
    const { success, error } = toErrorReply(result, '保存系统参数失败')
    // Drops the colon from this one message: for the key `wallpaper_path` the window reads
    // 不支持修改系统参数 wallpaper_path. Other messages pass unchanged. The comparison is exact, so it
    // stops matching if the command's wording changes.
    return { success, error: error === `不支持修改系统参数：${key}` ? `不支持修改系统参数 ${key}` : error }
  })
  registerLogFolderHandlers(services)
  registerWallpaperHandlers(services)
  registerTemplateHandlers(services)
}
