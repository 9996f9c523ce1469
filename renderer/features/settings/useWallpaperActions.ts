/*
 * Carries out the three wallpaper actions and keeps the picked picture until it is cropped.
 * Choosing only fills `source`; the shared wallpaper store changes when the first read, an apply
 * or a restore has answered. All three run through one `useSingleAction`, so `running` names the
 * one under way, and `tellOutcome` reports how it ended.
 */
import { useState } from 'react'
import type { ChosenWallpaper } from '../../../shared/contracts/requests/settings.ts'
import type { WallpaperState } from '../../../shared/settings/wallpaper.ts'
import type { CropViewport } from '../../../shared/settings/wallpaperCrop.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useLatestAnswer } from '../../state/requests/useLatestAnswer.ts'
import { useSingleAction } from '../../state/requests/useSingleAction.ts'
import { useAuthStore } from '../../state/user/authStore.ts'
import { useWallpaperStore } from '../../state/user/wallpaperStore.ts'
import { useUnsaved } from '../../state/workspace/editNotices.ts'
import { failureMessage, good, type Message, type Tell, tellOutcome } from '../../ui/index.ts'

const CANNOT_UPLOAD = '浏览器预览模式不支持上传壁纸'
const TEXTS = {
  choose: { withoutDesktop: CANNOT_UPLOAD, failed: '选择壁纸失败' },
  apply: { withoutDesktop: CANNOT_UPLOAD, failed: '应用裁切壁纸失败' },
  restore: { withoutDesktop: '浏览器预览模式不支持恢复默认壁纸', failed: '恢复默认壁纸失败' },
}

/**
 * Derived from the texts, so an action cannot be named without having its messages.
 */
type ActionName = keyof typeof TEXTS

/** Picking a picture, applying its crop and going back to the default. The desk shows only what is stored. */
export function useWallpaperActions(tell: Tell) {
  const setWallpaper = useWallpaperStore((state) => state.setWallpaper)
  const [source, setSource] = useState<ChosenWallpaper | null>(null)
  const action = useSingleAction<ActionName>()
  // A picked picture counts as unsaved work until it is applied or dropped.
  useUnsaved('个人偏好 · 壁纸裁切', source !== null, action.running === 'apply')
  useLatestAnswer({
    ask: () => bridge.api.settings.wallpaper(),
    onAnswer: setWallpaper,
    onFailure: (error) => tell(failureMessage(error, '加载壁纸状态失败')),
  })

  const run = (name: ActionName, work: () => Promise<Message | null>) =>
    action.run(name, () => tellOutcome(tell, TEXTS[name], work))

  /** The answer counts also when the tab has been closed, but not on the next user's desk. */
  async function showStored(request: Promise<{ state: WallpaperState }>): Promise<void> {
    // Reads the store at the moment of the call. A value taken at render would still name the
    // earlier user after the wait.
    const signedInId = () => useAuthStore.getState().user?.id
    const userId = signedInId()
    const { state } = await request
    // If user 1 asks and user 2 is signed in when the answer comes, the ids differ and the state
    // is dropped.
    if (signedInId() === userId) setWallpaper(state)
  }

  return {
    source,
    running: action.running,
    dropSource: () => setSource(null),
    choose: () =>
      run('choose', async () => {
        // A failed or cancelled choice throws before `setSource`, so an earlier picture stays.
        setSource(await succeeded(bridge.api.settings.chooseWallpaper()))
        // No success message: the crop dialog that opens is the answer.
        return null
      }),
    apply: ({ sourcePath, extension }: ChosenWallpaper, viewport: CropViewport) =>
      run('apply', async () => {
        await showStored(
          succeeded(bridge.api.settings.applyWallpaperCrop({ sourcePath, extension, viewport })),
        )
        // Comes after the request, so a failed apply leaves the picture and its dialog in place
        // for another try.
        setSource(null)
        return good('自定义壁纸已裁切并生效。')
      }),
    restore: () =>
      run('restore', async () => {
        await showStored(succeeded(bridge.api.settings.restoreDefaultWallpaper()))
        return good('默认壁纸已恢复并立即生效。')
      }),
  }
}
