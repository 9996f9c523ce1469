/** The frame in which a picture is placed. The dialog draws it at exactly this size. */
export const CROP_FRAME_WIDTH = 640
export const CROP_FRAME_HEIGHT = 360

/** The smallest rectangle around all that is not transparent: first and last column and row. */
export interface ContentBounds {
  left: number
  top: number
  right: number
  bottom: number
}

/** The picture's point (x, y) lies at (offsetX + x × scale, offsetY + y × scale) in the frame. */
export interface CropViewport {
  scale: number
  minScale: number
  maxScale: number
  offsetX: number
  offsetY: number
}

export interface WallpaperSourceAnalysis {
  sourcePath: string
  extension: string
  /** The size of the picture as it is shown: an upright photo is higher than wide, however it is stored. */
  naturalWidth: number
  naturalHeight: number
  contentBounds: ContentBounds
  suggestedViewport: CropViewport
  outputWidth: number
  outputHeight: number
}

export interface FramedContent {
  frameWidth: number
  frameHeight: number
  contentBounds: ContentBounds
}

const MAX_ZOOM = 3

export function inCropFrame(contentBounds: ContentBounds): FramedContent {
  return { frameWidth: CROP_FRAME_WIDTH, frameHeight: CROP_FRAME_HEIGHT, contentBounds }
}

/** The last byte of each pixel is its alpha. A picture without any content counts whole. */
export function detectContentBounds(
  pixels: Uint8Array,
  width: number,
  height: number,
  { alphaThreshold = 8, bytesPerPixel = 4 } = {},
): ContentBounds {
  const isEmpty = (x: number, y: number) => pixels[(y * width + x + 1) * bytesPerPixel - 1]! <= alphaThreshold
  const bounds = { left: width, top: height, right: -1, bottom: -1 }
  // From both ends of a row inwards: what lies between its outermost content changes nothing.
  for (let y = 0; y < height; y++) {
    let first = 0
    while (first < width && isEmpty(first, y)) first++
    if (first === width) continue
    let last = width - 1
    while (isEmpty(last, y)) last--
    bounds.left = Math.min(bounds.left, first)
    bounds.right = Math.max(bounds.right, last)
    bounds.top = Math.min(bounds.top, y)
    bounds.bottom = y
  }
  return bounds.bottom < 0 ? { left: 0, top: 0, right: width - 1, bottom: height - 1 } : bounds
}

/** The content in the middle of the frame, just large enough to cover it. */
export function calculateInitialCropViewport({
  frameWidth,
  frameHeight,
  contentBounds: { left, top, right, bottom },
}: FramedContent): CropViewport {
  const contentWidth = Math.max(1, right - left + 1)
  const contentHeight = Math.max(1, bottom - top + 1)
  const scale = Math.max(frameWidth / contentWidth, frameHeight / contentHeight)
  return {
    scale,
    minScale: scale,
    maxScale: MAX_ZOOM * scale,
    offsetX: frameWidth / 2 - (left + contentWidth / 2) * scale,
    offsetY: frameHeight / 2 - (top + contentHeight / 2) * scale,
  }
}

/** Keeps the scale within its limits, and the frame within the content. */
export function clampCropViewport({
  viewport,
  frameWidth,
  frameHeight,
  contentBounds: { left, top, right, bottom },
}: FramedContent & { viewport: CropViewport }): CropViewport {
  const scale = clamp(viewport.scale, viewport.minScale, viewport.maxScale)
  return {
    ...viewport,
    scale,
    offsetX: clamp(viewport.offsetX, frameWidth - (right + 1) * scale, 0 - left * scale),
    offsetY: clamp(viewport.offsetY, frameHeight - (bottom + 1) * scale, 0 - top * scale),
  }
}

/** The high end wins where the two cross. */
function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}
