import { readFileSync, statSync } from 'node:fs'
import { extname } from 'node:path'
import {
  WALLPAPER_MAX_FILE_SIZE_BYTES,
  WALLPAPER_SUPPORTED_FORMATS,
} from '../../../shared/settings/wallpaper.ts'
import { isReadable, isRegularFile } from '../../files/fileIdentity.ts'

/** What a picture must be by its name and size, and how it travels to a page. Nothing here looks into it. */

/** Answers the file's extension in lower case. */
export function validateWallpaperSourceFile(filePath: string): string {
  if (!isReadable(filePath) || !isRegularFile(filePath)) throw new Error('选中的图片文件不存在')
  assertAllowedSize(statSync(filePath).size)
  return requireSupportedFormat(extensionOf(filePath))
}

/** Answers the extension under which the bytes are stored. */
export function validateWallpaperBuffer(bytes: Uint8Array, extension: string): string {
  const format = requireSupportedFormat(extension.trim().toLowerCase())
  assertAllowedSize(bytes.length)
  return format
}

/** Pages read no files: they get the whole picture in its address. */
export function buildWallpaperDataUrl(filePath: string, extension = extensionOf(filePath)): string {
  return `data:${getWallpaperMimeType(extension)};base64,${readFileSync(filePath, 'base64')}`
}

export function isJpegExtension(extension: string): boolean {
  return ['jpg', 'jpeg'].includes(extension.trim().toLowerCase())
}

function getWallpaperMimeType(extension: string): string {
  if (isJpegExtension(extension)) return 'image/jpeg'
  return extension.toLowerCase() === 'webp' ? 'image/webp' : 'image/png'
}

function extensionOf(filePath: string): string {
  return extname(filePath).slice(1).toLowerCase()
}

function requireSupportedFormat(extension: string): string {
  if (!WALLPAPER_SUPPORTED_FORMATS.includes(extension))
    throw new Error('仅支持 jpg、jpeg、png、webp 格式的图片')
  return extension
}

function assertAllowedSize(byteCount: number): void {
  if (byteCount > WALLPAPER_MAX_FILE_SIZE_BYTES) throw new Error('图片文件不能超过 50MB')
}
