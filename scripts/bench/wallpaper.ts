/*
 * Times the analysis of a generated 24-megapixel JPEG against merely decoding it, and reports the
 * pair with a limit of 1.5.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { analyzeWallpaperSource } from '../../main/services/settings/wallpaperCropService.ts'
import type { Measurement } from './all.ts'
import { createBenchFolder } from './support/benchFolder.ts'
import { measureSideBySide } from './support/sideBySide.ts'

/** Analyses a camera's photo, in turn with nothing but decoding it. */
export async function run(): Promise<Measurement[]> {
  const path = join(createBenchFolder(), 'photo.jpg')
  // Noise gives the JPEG detail to decode; a flat grey would compress to very little.
  const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const
  await sharp({ create: { width: 6000, height: 4000, channels: 3, background: 'grey', noise } }).toFile(path)
  const bytes = readFileSync(path)
  return [
    await measureSideBySide('analysing a JPEG of 6000 × 4000, beside its bare decoding', {
      action: () => analyzeWallpaperSource(path),
      // Starts from bytes in memory, while the action gets the path.
      yardstick: () => sharp(bytes).ensureAlpha().raw().toBuffer(),
      rounds: 7,
      limit: 1.5,
    }),
  ]
}
