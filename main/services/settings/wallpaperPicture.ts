import type { Sharp } from 'sharp'
import {
  WALLPAPER_CROP_OUTPUT_HEIGHT,
  WALLPAPER_CROP_OUTPUT_WIDTH,
} from '../../../shared/settings/wallpaper.ts'

export interface PixelRectangle {
  left: number
  top: number
  width: number
  height: number
}

const JPEG_QUALITY = 92

/** One byte of alpha for each pixel: a small file can hold a picture whose colours would fill the memory. */
export async function decodeAlpha(
  bytes: Uint8Array,
): Promise<{ alpha: Uint8Array; width: number; height: number }> {
  const open = await loadDecoder()
  try {
    const channel = (await open(bytes)).ensureAlpha().extractChannel('alpha')
    const { data, info } = await channel.raw().toBuffer({ resolveWithObject: true })
    return { alpha: data, width: info.width, height: info.height }
  } catch (cause) {
    throw new Error('读取图片失败，文件可能已损坏或格式不受支持', { cause })
  }
}

/** The given part of the picture at the size of a wallpaper. */
export async function encodeCut(
  bytes: Uint8Array,
  rectangle: PixelRectangle,
  format: 'jpg' | 'png',
): Promise<Uint8Array> {
  const open = await loadDecoder()
  const cut = (await open(bytes))
    .extract(rectangle)
    .resize(WALLPAPER_CROP_OUTPUT_WIDTH, WALLPAPER_CROP_OUTPUT_HEIGHT, { fit: 'fill' })
  return (format === 'jpg' ? cut.jpeg({ quality: JPEG_QUALITY }) : cut.png()).toBuffer()
}

/** Gives what opens a picture as the browser shows it. Only who decodes one waits for the library. */
async function loadDecoder(): Promise<(bytes: Uint8Array) => Promise<Sharp>> {
  const { default: sharp } = await import('sharp')
  // It goes by a file's content, and would run any reader that it has on a file named ".png".
  sharp.block({ operation: ['VipsForeignLoad'] })
  sharp.unblock({
    operation: ['VipsForeignLoadJpegBuffer', 'VipsForeignLoadPngBuffer', 'VipsForeignLoadWebpBuffer'],
  })
  // No picture comes twice, and the application runs all day.
  sharp.cache(false)
  return async (bytes) => {
    // A file that is cut off is refused; a few stray bytes, which cameras leave, are not.
    const picture = sharp(bytes, { failOn: 'error' })
    // The browser turns a photo by the camera's mark, unless it is a WebP.
    return (await picture.metadata()).format === 'webp' ? picture : picture.autoOrient()
  }
}
