/*
 * Defines the wallpaper record and its default, and holds the current record in a zustand store,
 * which starts from that default and returns to it on reset.
 */
import { create } from 'zustand'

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

interface WallpaperStore {
  wallpaper: WallpaperState
  setWallpaper(wallpaper: WallpaperState): void
  resetWallpaper(): void
}

/** The wallpaper of the signed-in user. */
export const useWallpaperStore = create<WallpaperStore>()((set) => ({
  wallpaper: DEFAULT_WALLPAPER_STATE,
  // Replaces the record whole and merges nothing, so a caller that changes only the picture passes
  // the limits and formats along as well.
  setWallpaper: (wallpaper) => set({ wallpaper }),
  resetWallpaper: () => set({ wallpaper: DEFAULT_WALLPAPER_STATE }),
}))
