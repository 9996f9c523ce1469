/*
 * Lets the user frame a chosen wallpaper before it is applied. The viewport lives here: dragging
 * in CropFrame and moving the zoom slider both send a partial change through one function, which
 * clamps the merged result and feeds it back to both. The parent learns nothing of these changes
 * until the apply button hands the current viewport to onApply. It then reports its progress and
 * outcome through isApplying and message.
 */
import { useState } from 'react'
import type { ChosenWallpaper } from '../../../shared/contracts/requests/settings.ts'
import {
  WALLPAPER_CROP_OUTPUT_HEIGHT,
  WALLPAPER_CROP_OUTPUT_WIDTH,
} from '../../../shared/settings/wallpaper.ts'
import { type CropViewport, clampCropViewport, inCropFrame } from '../../../shared/settings/wallpaperCrop.ts'
import { Button, DialogPanel, type Message, MessageLine, Root } from '../../ui/index.ts'
import { CropFrame } from './CropFrame.tsx'
import { InfoCard } from './SettingsPage.tsx'

interface CropDialogProps {
  source: ChosenWallpaper
  isApplying: boolean
  /** The page's own line lies under the dialog. */
  message: Message | null
  onApply: (viewport: CropViewport) => void
  onClose: () => void
  finalFocus: () => HTMLElement | null
}

/** Only its buttons close it: a drag that ends beside it must not cost the user's work. */
export function CropDialog({ source, isApplying, message, onApply, onClose, finalFocus }: CropDialogProps) {
  const { suggestedViewport, contentBounds } = source.analysis
  // The suggestion counts only as the initial value. A mounted dialog that is given another source
  // would keep the viewport of the earlier one, so each picture needs a newly mounted dialog.
  // Resetting returns to this same suggestion.
  const [viewport, setViewport] = useState(suggestedViewport)
  // Merging into the latest viewport lets quick pointer moves build on each other. The clamp comes
  // after the merge because it needs the whole viewport: a slider change of { scale: 1.5 } brings
  // no offsets, so the earlier ones are checked together with the new scale. What a drag or the
  // slider asks for is therefore never stored raw.
  const change = (changed: Partial<CropViewport>) =>
    setViewport((earlier) =>
      clampCropViewport({ ...inCropFrame(contentBounds), viewport: { ...earlier, ...changed } }),
    )
  // `open` is fixed, so the dialog shows for as long as the parent renders it. Closing means that
  // the parent, told by onClose, stops doing so.
  return (
    <Root open disablePointerDismissal>
      <DialogPanel
        title="裁切壁纸"
        description="裁切框固定为 16:9。若图片四周存在透明空白区域，系统会自动贴合到有内容的范围。"
        className="w-[944px]!"
        finalFocus={finalFocus}
        actions={
          <Button disabled={isApplying} onClick={onClose}>
            关闭
          </Button>
        }
        footer={
          <>
            <MessageLine message={message} className="min-w-0 flex-1 self-center wrap-anywhere" />
            <Button disabled={isApplying} onClick={() => setViewport(suggestedViewport)}>
              重置裁切
            </Button>
            <Button kind="primary" busy={isApplying} busyText="保存中..." onClick={() => onApply(viewport)}>
              应用裁切
            </Button>
          </>
        }
      >
        <div className="flex gap-4">
          <CropFrame source={source} viewport={viewport} onMove={change} />
          <div className="flex min-w-0 flex-1 flex-col gap-4">
            <InfoCard title="裁切建议">
              <p>
                输出分辨率：{WALLPAPER_CROP_OUTPUT_WIDTH} × {WALLPAPER_CROP_OUTPUT_HEIGHT}
              </p>
              <p>输出比例：16:9</p>
              <p>拖动画面可调整取景，缩放滑杆可放大或缩小画面。系统已自动把透明空白边缘裁掉。</p>
            </InfoCard>
            <div className="flex flex-col gap-1">
              <label className="flex flex-col gap-2 font-semibold">
                缩放
                <input
                  type="range"
                  min={viewport.minScale}
                  max={viewport.maxScale}
                  step={0.01}
                  value={viewport.scale}
                  disabled={isApplying}
                  onChange={(event) => change({ scale: event.target.valueAsNumber })}
                  className="rounded-full accent-accent focus-ring"
                />
              </label>
              <p className="text-note text-muted">当前缩放：{viewport.scale.toFixed(2)}x</p>
            </div>
          </div>
        </div>
      </DialogPanel>
    </Root>
  )
}
