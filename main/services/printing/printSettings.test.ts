/*
 * Feeds raw settings to normalizePrintPreviewSettings and checks that a field it can't use takes
 * its default without disturbing the others.
 */
import { expect, test } from 'vitest'
import { normalizePrintPreviewSettings } from './printSettings.ts'

const DEFAULTS = {
  orientation: 'landscape',
  scalePercent: 100,
  marginPreset: 'default',
  densityPreset: 'default',
}
const CHOSEN = {
  orientation: 'portrait',
  scalePercent: 30,
  marginPreset: 'extra-narrow',
  densityPreset: 'compact',
}

// 87 is no multiple of 5, 25 and 105 lie outside 30 to 100, and 85.5 is no integer.
test.each<unknown[]>([
  [undefined, DEFAULTS],
  [{ ...CHOSEN, other: 1 }, CHOSEN],
  [{ scalePercent: ' 85 ' }, { ...DEFAULTS, scalePercent: 85 }],
  [{ orientation: 'Portrait', marginPreset: 'wide', densityPreset: 'constructor' }, DEFAULTS],
  ...[87, 25, 105, 85.5, ''].map((scalePercent) => [{ scalePercent }, DEFAULTS]),
])('the settings %j', (given, expected) => {
  expect(normalizePrintPreviewSettings(given, 'landscape')).toEqual(expected)
})
