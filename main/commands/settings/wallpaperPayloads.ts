/*
 * Turns the untyped payloads of the wallpaper commands into checked inputs. Missing or non-text
 * paths and extensions become empty texts, while wrong bytes and viewport values throw.
 */
import { fieldsOf, isRecord } from '../../../shared/isRecord.ts'
import type { CropViewport } from '../../../shared/settings/wallpaperCrop.ts'
import type { WallpaperCropInput } from '../../services/settings/wallpaperCropService.ts'
import { normalizeBooleanField } from '../framework/payloadNormalizers.ts'

/** A finished picture, which is stored as it is. */
export interface WallpaperBytesInput {
  bytes: Uint8Array
  extension: string
  /**
   * Null if the sender named no source; the bytes are then stored without an analysis.
   */
  sourcePath: string | null
}

/**
 * Only these fields are taken over from a viewport; others are dropped without an error.
 */
const VIEWPORT_FIELDS: (keyof CropViewport)[] = ['scale', 'minScale', 'maxScale', 'offsetX', 'offsetY']

/** Without a path there is no file, and the user is told so. */
export function readSourcePath(payload: unknown): string {
  return textOf(fieldsOf(payload).sourcePath)
}

/** A payload that has the field `bytes` means them, whatever stands there. */
export function readWallpaperInput(payload: unknown): WallpaperCropInput | WallpaperBytesInput {
  const fields = fieldsOf(payload)
  const sourcePath = readSourcePath(fields)
  const extension = textOf(fields.extension)
  if ('bytes' in fields) return { bytes: readBytes(fields.bytes), extension, sourcePath: sourcePath || null }
  const usesSuggestion = normalizeBooleanField(fields.useSuggestedViewport, 'useSuggestedViewport')
  // With the suggestion chosen, a viewport sent along is neither used nor checked.
  return { sourcePath, extension, viewport: usesSuggestion ? {} : readViewport(fields.viewport ?? {}) }
}

function readBytes(value: unknown): Uint8Array {
  if (value instanceof Uint8Array) return value
  // The mask keeps the low eight bits of an integer: 255 stays 255, but 256 becomes 0, -1 becomes
  // 255 and 1.5 becomes 1, so these differ and are refused. `Uint8Array` would convert them
  // silently.
  const isByte = (item: unknown) => typeof item === 'number' && (item & 0xff) === item
  if (!Array.isArray(value) || !value.every(isByte)) throw new Error('bytes 必须为 0 到 255 的整数列表')
  return new Uint8Array(value)
}

function readViewport(value: unknown): Partial<CropViewport> {
  if (!isRecord(value)) throw new Error('裁切视口 viewport 必须为对象')
  // An undefined field counts as not given, but null stays in the list and fails the next check.
  const given = VIEWPORT_FIELDS.filter((field) => value[field] !== undefined)
  // `Number.isFinite` converts nothing, so the text '1' is refused like NaN.
  const wrong = given.find((field) => !Number.isFinite(value[field]))
  if (wrong) throw new Error(`裁切视口的 ${wrong} 必须为有限数值`)
  return Object.fromEntries(given.map((field) => [field, value[field]]))
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
