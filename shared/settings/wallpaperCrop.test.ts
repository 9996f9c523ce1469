/*
 * Runs the crop functions on 3 × 3 pixel arrays and on one content of 800 × 400, to pin down where
 * content is found and how far a viewport may move.
 */
import { expect, test } from 'vitest'
import {
  calculateInitialCropViewport,
  clampCropViewport,
  detectContentBounds,
  inCropFrame,
} from './wallpaperCrop.ts'

test.each([
  ['nothing but the faintest', [0, 8, 0, 8, 0, 0, 0, 0, 8], { left: 0, top: 0, right: 2, bottom: 2 }],
  ['one pixel', [8, 0, 0, 0, 9, 0, 0, 0, 8], { left: 1, top: 1, right: 1, bottom: 1 }],
  ['two around an empty row', [0, 0, 255, 0, 0, 0, 0, 255, 0], { left: 1, top: 0, right: 2, bottom: 2 }],
])('the content of a picture with %s', (_, alphas, bounds) => {
  // Colour stays at 255 even where alpha is 0, so reading any byte but the last of a pixel would
  // fail here.
  const coloured = Uint8Array.from(alphas.flatMap((alpha) => [255, 255, 255, alpha]))
  expect(detectContentBounds(coloured, 3, 3)).toEqual(bounds)
  expect(detectContentBounds(Uint8Array.from(alphas), 3, 3, { bytesPerPixel: 1 })).toEqual(bounds)
})

// In the last row the content is 400 wide at scale 0.5, less than the frame: the limits 190 and
// -50 cross, and the high one wins.
test.each([
  [{}, [0.9, -130, -180]],
  [{ scale: 1.8 }, [1.8, -180, -360]],
  [{ scale: 0.1, offsetX: 500 }, [0.9, -90, -180]],
  [{ scale: 9, offsetX: -9000, offsetY: -9000 }, [2.7, -1790, -1260]],
  [{ scale: 0.5, minScale: 0.5 }, [0.5, -50, -100]],
])('the suggestion changed by %j is held at %j', (change, expected) => {
  const framed = inCropFrame({ left: 100, top: 200, right: 899, bottom: 599 })
  // The scale is max(640 / 800, 360 / 400) = 0.9, which puts offsetX at 320 - 500 × 0.9 = -130.
  const viewport = { ...calculateInitialCropViewport(framed), ...change }
  const { scale, offsetX, offsetY } = clampCropViewport({ ...framed, viewport })
  expect([scale, offsetX, offsetY]).toEqual(expected.map((value) => expect.closeTo(value)))
})
