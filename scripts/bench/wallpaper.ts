import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { analyzeWallpaperSource } from '../../main/services/settings/wallpaperCropService.ts'
import type { Measurement } from './all.ts'
import { median } from './median.ts'

const ROUNDS = 7

/** Analyses a camera's photo, in turn with nothing but decoding it. */
export async function run(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'zelk-bench-'))
  try {
    const path = join(folder, 'photo.jpg')
    const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const
    await sharp({ create: { width: 6000, height: 4000, channels: 3, background: 'grey', noise } }).toFile(
      path,
    )
    const bytes = readFileSync(path)
    const times = { analysis: [] as number[], decoding: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.analysis.push(await measure(() => analyzeWallpaperSource(path)))
      times.decoding.push(await measure(() => sharp(bytes).ensureAlpha().raw().toBuffer()))
    }
    const [ms, yardstickMs] = [median(times.analysis), median(times.decoding)]
    return [
      {
        name: 'analysing a JPEG of 6000 × 4000, beside its bare decoding',
        ratio: ms / yardstickMs,
        limit: 1.5,
        detail: `${ms.toFixed(0)} ms / ${yardstickMs.toFixed(0)} ms`,
      },
    ]
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function measure(action: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now()
  await action()
  return performance.now() - startedAt
}
