/*
 * Shows the wallpaper in use beside its upload rules, and lets the user pick a picture, crop it or
 * go back to the default. The wallpaper comes from the shared store, so the preview follows what
 * is stored there and not the picture being cropped. Picking fills `source`, which mounts the crop
 * dialog; applying with success or closing empties it, and the dialog goes. Outcomes leave through
 * `tell`, while the caller's `message` is shown here only inside that dialog.
 */
import { ImagePlus, RotateCcw } from 'lucide-react'
import { useRef } from 'react'
import { useWallpaperStore } from '../../state/user/wallpaperStore.ts'
import { Button, Desk, type Message, Panel, type Tell, Toolbar, useFocusReturn } from '../../ui/index.ts'
import { CropDialog } from './CropDialog.tsx'
import { Caption, InfoCard } from './SettingsPage.tsx'
import { useWallpaperActions } from './useWallpaperActions.ts'

export function WallpaperPanel({ message, tell }: { message: Message | null; tell: Tell }) {
  const wallpaper = useWallpaperStore((state) => state.wallpaper)
  // `running` names the action under way. During 'choose' the first button is busy and the second
  // disabled; during 'restore' both are busy; during 'apply' neither is, and the dialog shows the
  // progress through `isApplying`.
  const { source, running, choose, apply, restore, dropSource } = useWallpaperActions(tell)
  // Restoring the default switches its own button off: the neighbour takes the focus.
  const chooseButton = useRef<HTMLButtonElement>(null)
  useFocusReturn(running === 'restore', () => chooseButton.current)
  // Any mode other than 'custom' counts as the default: it picks the label, and it keeps the
  // restore button disabled because there is nothing to go back from.
  const isCustom = wallpaper.mode === 'custom'
  return (
    <Panel className="flex flex-col gap-3">
      <div className="flex items-start justify-between gap-4">
        <Caption
          title="壁纸替换"
          help="当前壁纸会同步应用到登录页和主界面。默认动态风格壁纸会永久保留，可随时恢复。"
        />
        <p className="shrink-0 text-muted">
          当前使用：<strong className="font-semibold text-ink">{isCustom ? '自定义壁纸' : '默认壁纸'}</strong>
        </p>
      </div>
      <div className="grid grid-cols-[minmax(0,640px)_minmax(350px,1fr)] gap-3">
        <Preview wallpaperUrl={wallpaper.wallpaperUrl} />
        <div className="flex flex-col gap-3">
          <InfoCard title="上传建议">
            <p>推荐分辨率：{wallpaper.recommendedResolution}</p>
            <p>推荐比例：{wallpaper.recommendedRatio}</p>
            <p>过小图片可能被拉伸模糊</p>
          </InfoCard>
          <InfoCard title="文件规则">
            <p>支持格式：{wallpaper.supportedFormats.join(' / ')}</p>
            <p>大小上限：{wallpaper.maxFileSizeMb}MB</p>
            <p>每个用户仅保留当前 1 张自定义壁纸，新上传会覆盖旧文件</p>
          </InfoCard>
          <Toolbar>
            <Button
              ref={chooseButton}
              icon={ImagePlus}
              busy={running === 'choose' || running === 'restore'}
              busyText="处理中..."
              onClick={choose}
            >
              选择图片
            </Button>
            <Button
              icon={RotateCcw}
              busy={running === 'restore'}
              disabled={!isCustom || running === 'choose'}
              onClick={restore}
            >
              恢复默认壁纸
            </Button>
          </Toolbar>
        </div>
      </div>
      {source && (
        <CropDialog
          source={source}
          isApplying={running === 'apply'}
          message={message}
          onApply={(viewport) => apply(source, viewport)}
          onClose={dropSource}
          finalFocus={() => chooseButton.current}
        />
      )}
    </Panel>
  )
}

/**
 * The URL may be null and is handed to `Desk` as it is. The dimming layer sits at a negative
 * z-index so that the caption stays readable above it.
 */
function Preview({ wallpaperUrl }: { wallpaperUrl: string | null }) {
  return (
    <Desk
      wallpaperUrl={wallpaperUrl}
      className="flex min-h-[220px] items-end overflow-hidden rounded-control p-3"
    >
      <div className="absolute inset-0 -z-10 bg-linear-to-t from-shade to-desk-dim-end" />
      <div className="rounded-control bg-sheet/90 px-3 py-2">
        <Caption
          title="壁纸预览"
          help="预览区域保留现有玻璃态遮罩，实际登录页与主界面也会保持相同的可读性策略。"
        />
      </div>
    </Desk>
  )
}
