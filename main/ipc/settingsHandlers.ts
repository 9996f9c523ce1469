import { createCommandContext } from '../commands/framework/context.ts'
import {
  getPublicLoginWallpaperStateCommand,
  getRuntimeDefaultsCommand,
  getUserPreferencesCommand,
  getWallpaperStateCommand,
  setUserPreferencesCommand,
} from '../commands/settings/settingsCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { handleSettingsRead, unwrapSettingsResult } from './settingsReplies.ts'
import { registerTemplateHandlers } from './templateHandlers.ts'
import { handleInvoke } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

export function registerSettingsHandlers(services: IpcServices): void {
  handleSettingsRead(services, 'settings:runtimeDefaults', (context) => getRuntimeDefaultsCommand(context))
  handleSettingsRead(services, 'settings:preferences', (context) => getUserPreferencesCommand(context))
  handleSettingsRead(services, 'settings:wallpaper', (context) => getWallpaperStateCommand(context))
  handleInvoke(services, 'settings:loginWallpaper', async () => {
    const context = createCommandContext({ db: services.getDatabase(), runtime: services.runtime })
    return unwrapSettingsResult(await getPublicLoginWallpaperStateCommand(context))
  })
  handleInvoke(services, 'settings:setPreferences', async (event, preferences) => {
    const context = createCommandContextFromEvent(services, event)
    unwrapSettingsResult(await setUserPreferencesCommand(context, { preferences }))
    return { success: true as const }
  })
  registerTemplateHandlers(services)
}
