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

export const DEFAULT_WALLPAPER_STATE: WallpaperState = {
  mode: 'default',
  wallpaperPath: null,
  wallpaperUrl: null,
  recommendedResolution: '1920 × 1080 及以上',
  recommendedRatio: '16:9',
  maxFileSizeMb: 50,
  supportedFormats: ['jpg', 'jpeg', 'png', 'webp'],
}
