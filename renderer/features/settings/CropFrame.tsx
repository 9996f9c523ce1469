/*
 * Draws the wallpaper inside a frame of fixed size and turns pointer drags into offsets. Only the
 * grip is kept here: scale and offsets belong to the parent, which is asked for a position through
 * onMove and sends back the one it accepts. The pointer's id ties taking hold, moving and letting
 * go together.
 */
import { type PointerEvent, useState } from 'react'
import type { ChosenWallpaper } from '../../../shared/contracts/requests/settings.ts'
import {
  CROP_FRAME_HEIGHT,
  CROP_FRAME_WIDTH,
  type CropViewport,
} from '../../../shared/settings/wallpaperCrop.ts'
import { classes } from '../../ui/index.ts'

interface CropFrameProps {
  source: ChosenWallpaper
  viewport: CropViewport
  onMove: (offsets: Pick<CropViewport, 'offsetX' | 'offsetY'>) => void
}

/** The pointer that holds the picture, and how far from the picture's corner it took hold. */
interface Grip {
  pointerId: number
  x: number
  y: number
}

/** Shows exactly what will be cut, and lets the picture be dragged. */
export function CropFrame({ source, viewport: { scale, offsetX, offsetY }, onMove }: CropFrameProps) {
  const [grip, setGrip] = useState<Grip | null>(null)

  function takeHold({ currentTarget, button, pointerId, clientX, clientY }: PointerEvent) {
    // A second finger or another button must not take over a picture that is already held. Button
    // 0 is the left mouse button or a touch.
    if (grip || button !== 0) return
    // Capture keeps the moves and the release coming here when the pointer leaves the frame.
    // Without it a release outside would go unnoticed and the picture would stay gripped.
    currentTarget.setPointerCapture(pointerId)
    // A pointer at 300 with an offset of -50 takes hold at 350, so moving to 320 asks for -30.
    setGrip({ pointerId, x: clientX - offsetX, y: clientY - offsetY })
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    if (grip?.pointerId === pointerId) onMove({ offsetX: clientX - grip.x, offsetY: clientY - grip.y })
  }

  function letGo({ pointerId }: PointerEvent) {
    if (grip?.pointerId === pointerId) setGrip(null)
  }

  // The picture is laid out at its natural size from its top left corner, and translate stands
  // before scale, so offsets count in pixels of the frame at any scale.
  return (
    <div
      className={classes(
        'relative shrink-0 touch-none overflow-clip bg-ground select-none',
        grip ? 'cursor-grabbing' : 'cursor-grab',
      )}
      style={{ width: CROP_FRAME_WIDTH, height: CROP_FRAME_HEIGHT }}
      onPointerDown={takeHold}
      onPointerMove={move}
      onPointerUp={letGo}
      onPointerCancel={letGo}
    >
      <img
        src={source.sourceDataUrl}
        alt="壁纸裁切预览"
        draggable={false}
        className="pointer-events-none absolute top-0 left-0 max-w-none origin-top-left"
        style={{
          width: source.analysis.naturalWidth,
          height: source.analysis.naturalHeight,
          transform: `translate(${offsetX}px, ${offsetY}px) scale(${scale})`,
        }}
      />
      <div className="pointer-events-none absolute inset-0 border border-sheet/70 bg-ink/5" />
    </div>
  )
}
