/*
 * Holds one wallpaper record in a zustand store: it begins as the shared default, setWallpaper
 * replaces it whole, and resetWallpaper brings that default back.
 */
import { create } from 'zustand'
import { DEFAULT_WALLPAPER_STATE, type WallpaperState } from '../../../shared/settings/wallpaper.ts'

interface WallpaperStore {
  wallpaper: WallpaperState
  setWallpaper(wallpaper: WallpaperState): void
  resetWallpaper(): void
}

/** The wallpaper of the signed-in user. */
export const useWallpaperStore = create<WallpaperStore>()((set) => ({
  wallpaper: DEFAULT_WALLPAPER_STATE,
  setWallpaper: (wallpaper) => set({ wallpaper }),
  resetWallpaper: () => set({ wallpaper: DEFAULT_WALLPAPER_STATE }),
}))
