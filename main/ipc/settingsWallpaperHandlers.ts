/*
 * Lets a window read, choose, crop and reset the wallpaper. Choosing changes nothing yet: it sends
 * back the picture and its analysis, and `settings:applyWallpaperCrop` is the separate request
 * that applies a crop. Except for the picture of the sign-in screen, the requests need a session.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import { WALLPAPER_SUPPORTED_FORMATS } from '../../shared/settings/wallpaper.ts'
import { createCommandContext } from '../commands/framework/context.ts'
import {
  analyzeWallpaperCommand,
  applyWallpaperCommand,
  getPublicLoginWallpaperStateCommand,
  getWallpaperStateCommand,
  restoreWallpaperCommand,
} from '../commands/settings/wallpaperCommands.ts'
import { readWallpaperSourceAsDataUrl } from '../services/settings/wallpaperCropService.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, replyWithFailure } from './replies.ts'
import { handleSettingsRead, handleSettingsWrite, unwrapSettingsResult } from './settingsReplies.ts'
import { handleInvoke, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent, requireAuth } from './windowSessions.ts'

export function registerWallpaperHandlers(services: IpcServices): void {
  handleSettingsRead(services, 'settings:wallpaper', (context) => getWallpaperStateCommand(context))
  handleInvoke(services, 'settings:loginWallpaper', async () => {
    // The context is built without the event and so without a user, as nobody has signed in when
    // this is asked.
    const context = createCommandContext({ db: services.getDatabase(), runtime: services.runtime })
    return unwrapSettingsResult(await getPublicLoginWallpaperStateCommand(context))
  })
  handleInvoke(services, 'settings:chooseWallpaper', (event) =>
    replyWithFailure('设置自定义壁纸失败', () => chooseWallpaper(services, event)),
  )
  handleSettingsWrite(services, 'settings:applyWallpaperCrop', applyWallpaperCommand, {
    // The data of the command goes to the window whole, unlike the reset below, which picks
    // `state`.
    reply: (applied) => applied,
    fallback: '应用裁切壁纸失败',
  })
  handleSettingsWrite(services, 'settings:restoreDefaultWallpaper', restoreWallpaperCommand, {
    reply: ({ state }) => ({ state }),
    fallback: '恢复默认壁纸失败',
  })
}

async function chooseWallpaper(
  services: IpcServices,
  event: RequestEvent,
): Promise<ReplyTo<'settings:chooseWallpaper'>> {
  // Refuses before the file dialog opens. Its throw becomes a reply in the `replyWithFailure`
  // around this function.
  requireAuth(services, event)
  const sourcePath = await services.dialogs.openFile(event.window, {
    title: '选择自定义壁纸',
    filters: [{ name: '图片文件', extensions: [...WALLPAPER_SUPPORTED_FORMATS] }],
  })
  if (!sourcePath) return CANCELLED
  // Made after the dialog, so a session that ended while it was open is noticed before the file is
  // read.
  const context = createCommandContextFromEvent(services, event)
  // The analysis must come first: it throws for a file it can't accept, and the extension it
  // reports is needed to build the data URL.
  const analysis = unwrapSettingsResult(await analyzeWallpaperCommand(context, { sourcePath }))
  const { extension } = analysis
  const sourceDataUrl = readWallpaperSourceAsDataUrl(sourcePath, extension)
  return { success: true, sourcePath, sourceDataUrl, extension, analysis }
}
