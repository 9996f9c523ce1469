import sharp, { type Sharp } from 'sharp'

const COLOURS = {
  red: [255, 0, 0, 255],
  green: [0, 255, 0, 255],
  blue: [0, 0, 255, 255],
  clear: [0, 0, 0, 0],
}

export type Colour = keyof typeof COLOURS

export function paint(width: number, height: number, colourAt: (x: number, y: number) => Colour): Sharp {
  const pixels = new Uint8Array(width * height * 4)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) pixels.set(COLOURS[colourAt(x, y)], (y * width + x) * 4)
  }
  return sharp(pixels, { raw: { width, height, channels: 4 } })
}

/** As a phone stores it: on its side, with the mark that turns it. Upright it is 360 × 640, red above blue. */
export function paintUprightPhoto(): Sharp {
  return paint(640, 360, (x) => (x < 320 ? 'red' : 'blue')).withMetadata({ orientation: 6 })
}

/** The colours at these points of a picture; undefined where one is a mixture. */
export async function readColours(
  picture: Uint8Array,
  ...points: [x: number, y: number][]
): Promise<(string | undefined)[]> {
  const { data, info } = await sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return points.map(([x, y]) => {
    const isNear = (value: number, channel: number) =>
      Math.abs(data[(y * info.width + x) * 4 + channel]! - value) < 40
    return Object.entries(COLOURS).find(([, colour]) => colour.every(isNear))?.[0]
  })
}
