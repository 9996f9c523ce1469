import { type ReactNode, useMemo } from 'react'
import { classes } from './classes.ts'
import defaultWallpaper from './wallpaper.svg'

/** The application's own picture, wherever a user has none. */
export const DEFAULT_WALLPAPER: string = defaultWallpaper

/** The wallpaper over the whole window, under a light shade, with whatever lies on it. */
export function Desk({
  wallpaperUrl,
  className,
  children,
}: {
  wallpaperUrl: string | null
  className?: string
  children: ReactNode
}) {
  // A picture's address can be megabytes long, and the sign-in screen draws at every key.
  const style = useMemo(
    () => ({ backgroundImage: `url("${wallpaperUrl ?? DEFAULT_WALLPAPER}")` }),
    [wallpaperUrl],
  )
  return (
    <div className={classes('relative isolate h-full bg-cover bg-center', className)} style={style}>
      {children}
    </div>
  )
}
