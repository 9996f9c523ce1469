/*
 * Turns a source picture into wallpaper bytes. Analysis and rendering share one loading step,
 * which checks the file, decodes its transparency and derives a suggested viewport from the
 * content bounds. Rendering lays the caller's viewport over that suggestion, clamps it, converts
 * it to source pixels and has that rectangle encoded. No state is kept between calls.
 */
import { readFile } from 'node:fs/promises'
import {
  WALLPAPER_CROP_OUTPUT_HEIGHT,
  WALLPAPER_CROP_OUTPUT_WIDTH,
} from '../../../shared/settings/wallpaper.ts'
import {
  CROP_FRAME_HEIGHT,
  CROP_FRAME_WIDTH,
  type CropViewport,
  calculateInitialCropViewport,
  clampCropViewport,
  detectContentBounds,
  inCropFrame,
  type WallpaperSourceAnalysis,
} from '../../../shared/settings/wallpaperCrop.ts'
import { isJpegExtension, validateWallpaperSourceFile } from './wallpaperFile.ts'
import { decodeAlpha, encodeCut, type PixelRectangle } from './wallpaperPicture.ts'

export { buildWallpaperDataUrl as readWallpaperSourceAsDataUrl } from './wallpaperFile.ts'

export interface WallpaperCropInput {
  sourcePath: string
  /** Chooses the encoder; by default the source's own. */
  extension?: string
  /** What is absent here is taken from the suggested viewport. */
  viewport?: Partial<CropViewport>
}

export interface WallpaperCropResult {
  bytes: Uint8Array
  /**
   * A WebP source ends up as "png", and "jpeg" as "jpg".
   */
  appliedExtension: 'jpg' | 'png'
  analysis: WallpaperSourceAnalysis
  /**
   * The viewport after clamping, which can differ from the one that was asked for.
   */
  viewport: CropViewport
}

export async function analyzeWallpaperSource(sourcePath: string): Promise<WallpaperSourceAnalysis> {
  return (await loadSourceImage(sourcePath)).analysis
}

/** Measures the file anew: of what the caller has seen, only the viewport counts. */
export async function renderWallpaperCrop(input: WallpaperCropInput): Promise<WallpaperCropResult> {
  const { source, analysis } = await loadSourceImage(input.sourcePath)
  const viewport = clampCropViewport({
    ...inCropFrame(analysis.contentBounds),
    viewport: { ...analysis.suggestedViewport, ...input.viewport },
  })
  // planCut divides by the scale, so zero or less must not reach it.
  if (viewport.scale <= 0) throw new Error('裁切视口的缩放比例必须大于 0')
  const appliedExtension = isJpegExtension(input.extension || analysis.extension) ? 'jpg' : 'png'
  const bytes = await encodeCut(source, planCut(viewport, analysis), appliedExtension)
  return { bytes, appliedExtension, analysis, viewport }
}

async function loadSourceImage(
  sourcePath: string,
): Promise<{ source: Uint8Array; analysis: WallpaperSourceAnalysis }> {
  // Name and size are checked before the read, so an oversized file is refused without being
  // loaded.
  const extension = validateWallpaperSourceFile(sourcePath)
  const source = await readFile(sourcePath)
  // The size is that of the picture as decoded, after any turn. encodeCut opens the same bytes in
  // the same way, so the rectangle fits its coordinates.
  const { alpha, width, height } = await decodeAlpha(source)
  const contentBounds = detectContentBounds(alpha, width, height, { bytesPerPixel: 1 })
  const analysis = {
    sourcePath,
    extension,
    naturalWidth: width,
    naturalHeight: height,
    contentBounds,
    suggestedViewport: calculateInitialCropViewport(inCropFrame(contentBounds)),
    outputWidth: WALLPAPER_CROP_OUTPUT_WIDTH,
    outputHeight: WALLPAPER_CROP_OUTPUT_HEIGHT,
  }
  return { source, analysis }
}

/** The whole pixels that the frame shows. Rounding alone can pass the picture's edge: there the cut ends. */
function planCut(
  { scale, offsetX, offsetY }: CropViewport,
  { naturalWidth, naturalHeight }: WallpaperSourceAnalysis,
): PixelRectangle {
  // Lengths in the frame become source pixels: at scale 0.5 an offsetX of -100 gives a left of
  // 200, if the picture is wide enough.
  const toPixels = (length: number, least: number, most: number) =>
    Math.min(Math.max(least, Math.round(length / scale)), most)
  // Stopping one pixel before the edge leaves room for a width of at least 1: with left at 999 of
  // 1000, the most is 1.
  const left = toPixels(-offsetX, 0, naturalWidth - 1)
  const top = toPixels(-offsetY, 0, naturalHeight - 1)
  return {
    left,
    top,
    width: toPixels(CROP_FRAME_WIDTH, 1, naturalWidth - left),
    height: toPixels(CROP_FRAME_HEIGHT, 1, naturalHeight - top),
  }
}
