export const WALLPAPER_SUPPORTED_FORMATS: readonly string[] = ['jpg', 'jpeg', 'png', 'webp']
export const WALLPAPER_MAX_FILE_SIZE_BYTES = 50 * 1024 * 1024
export const WALLPAPER_RECOMMENDED_RESOLUTION = '1920 × 1080 及以上'
export const WALLPAPER_RECOMMENDED_RATIO = '16:9'
export const WALLPAPER_CROP_OUTPUT_WIDTH = 1920
export const WALLPAPER_CROP_OUTPUT_HEIGHT = 1080

/** The picture behind the sign-in screen and the frame, and what a picture of the user's own must be. */
export interface WallpaperState {
  mode: 'custom' | 'default'
  wallpaperPath: string | null
  /** The picture itself, as a `data:` address; null for the default picture. */
  wallpaperUrl: string | null
  recommendedResolution: string
  recommendedRatio: string
  maxFileSizeMb: number
  supportedFormats: string[]
}

export const DEFAULT_WALLPAPER_STATE: WallpaperState = buildWallpaperState(null)

export function buildWallpaperState(stored: { path: string; url: string } | null): WallpaperState {
  return {
    mode: stored ? 'custom' : 'default',
    wallpaperPath: stored?.path ?? null,
    wallpaperUrl: stored?.url ?? null,
    recommendedResolution: WALLPAPER_RECOMMENDED_RESOLUTION,
    recommendedRatio: WALLPAPER_RECOMMENDED_RATIO,
    maxFileSizeMb: Math.floor(WALLPAPER_MAX_FILE_SIZE_BYTES / 1024 / 1024),
    supportedFormats: [...WALLPAPER_SUPPORTED_FORMATS],
  }
}
