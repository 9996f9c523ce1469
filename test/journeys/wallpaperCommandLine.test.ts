/*
 * Drives the wallpaper commands through the command line on books shared by the whole file, with a
 * new user signed in before each test so that logs and stored pictures stay apart. Pictures are
 * painted in known colours, written to disk by `store` and cut by `apply`; then the stored file is
 * read back at chosen pixels. The expected numbers rest on a viewport of 640 × 360 and a stored
 * picture of 1920 × 1080. The last test calls the command directly, because it must step in while
 * the command is still running.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import sharp from 'sharp'
import { beforeEach, expect, test } from 'vitest'
import { applyWallpaperCommand } from '../../main/commands/settings/wallpaperCommands.ts'
import { getDatabase } from '../../main/database/connection.ts'
import { createTestContext } from '../support/commandContext.ts'
import { setUpCommandLine } from '../support/commandLine.ts'
import { paint, paintUprightPhoto, readColours } from '../support/features/pictures.ts'

const { folder, runtime, signIn, run, listLogged } = setUpCommandLine()
const UNREADABLE = '读取图片失败，文件可能已损坏或格式不受支持'
let userId: number

beforeEach(() => {
  userId = signIn()
})

const apply = (payload: object) => run('settings wallpaper-apply', payload)

async function store(name: string, bytes: Uint8Array | Promise<Uint8Array>): Promise<string> {
  writeFileSync(join(folder, name), await bytes)
  return join(folder, name)
}

test('the suggestion cuts the middle of the content, to the pixel', async () => {
  // The content is 800 × 400, columns 100 to 899 and rows 200 to 599. The green frame marks the
  // expected cut, columns 144 to 854 at full height: a wider cut would bring red to the edge, a
  // narrower one would lose the green.
  const picture = paint(1000, 1000, (x, y) => {
    if (x < 100 || x > 899 || y < 200 || y > 599) return 'clear'
    if (x < 144 || x > 854) return 'red'
    return x === 144 || x === 854 || y === 200 || y === 599 ? 'green' : 'blue'
  })
  const sourcePath = await store('margins.png', picture.png().toBuffer())
  // An offset that is no number is refused in a later test; here it does no harm, because the
  // suggestion takes its place.
  const { data } = await apply({ sourcePath, viewport: { offsetX: 'any' }, useSuggestedViewport: true })
  expect(data.analysis).toEqual((await run('settings wallpaper-analyze', { sourcePath })).data)
  expect(data.analysis.contentBounds).toEqual({ left: 100, top: 200, right: 899, bottom: 599 })
  // To cover the viewport the scale is the larger of 640 / 800 and 360 / 400, so 0.9, and the
  // maximum is three times that. Centred, offsetX is (640 − 800 × 0.9) / 2 − 100 × 0.9 = −130, and
  // offsetY is 0 − 200 × 0.9 = −180.
  expect(data.viewport).toEqual({ scale: 0.9, minScale: 0.9, maxScale: 2.7, offsetX: -130, offsetY: -180 })

  const stored = readFileSync(join(runtime.userDataPath, `wallpapers/user-${userId}/current.png`))
  expect(await sharp(stored).metadata()).toMatchObject({ format: 'png', width: 1920, height: 1080 })
  expect(await readColours(stored, [0, 540], [1919, 540], [960, 0], [960, 1079])).toEqual(
    Array(4).fill('green'),
  )
  // A source pixel grows to about 2.7 stored ones (1920 / 711), so seven pixels in the frame has
  // ended.
  expect(await readColours(stored, [7, 540], [1912, 540], [960, 7], [960, 1072])).toEqual(
    Array(4).fill('blue'),
  )
  expect((await run('settings wallpaper-status')).data).toEqual(data.state)

  // Offset 0 would show the clear margin. It is held at −100 × 0.9 = −90, as the log below
  // confirms, so the cut starts in the red column 100.
  const moved = await apply({ sourcePath, viewport: { offsetX: 0 } })
  expect(await readColours(readFileSync(moved.data.state.wallpaperPath), [0, 540])).toEqual(['red'])
  expect((await run('settings wallpaper-restore')).data.state.mode).toBe('default')
  expect(listLogged(userId)).toMatchObject([
    { action: 'set_wallpaper', sourcePath, appliedExtension: 'png' },
    { action: 'set_wallpaper', viewport: { offsetX: -90 } },
    { action: 'restore_default_wallpaper' },
  ])
})

const photo = paintUprightPhoto
const cutOff = async (bytes: Promise<Buffer>) => (await bytes).subarray(0, -200)

async function withStrayBytes(jpeg: Promise<Buffer>): Promise<Buffer> {
  const bytes = await jpeg
  // FF DA opens the scan of a JPEG. The last one is taken because an embedded thumbnail could hold
  // an earlier one.
  const scanStart = bytes.lastIndexOf(Buffer.from([0xff, 0xda]))
  return Buffer.concat([bytes.subarray(0, scanStart), Buffer.from([1, 2, 3]), bytes.subarray(scanStart)])
}

const UPRIGHT = { naturalWidth: 360, corners: ['red', 'blue'] }
const ON_ITS_SIDE = { naturalWidth: 640, corners: ['blue', 'red'] }

// Name and bytes count separately: PNG bytes named .gif are refused for the name, while JPEG bytes
// named .webp are stored as PNG for the name but stand upright for the bytes.
test.each([
  ['photo.JPEG', () => photo().jpeg().toBuffer(), { file: 'current.jpg', ...UPRIGHT }],
  ['stray.jpg', () => withStrayBytes(photo().jpeg().toBuffer()), { file: 'current.jpg', ...UPRIGHT }],
  ['photo.png', () => photo().png().toBuffer(), { file: 'current.png', ...UPRIGHT }],
  ['photo.webp', () => photo().webp().toBuffer(), { file: 'current.png', ...ON_ITS_SIDE }],
  ['misnamed.webp', () => photo().jpeg().toBuffer(), { file: 'current.png', ...UPRIGHT }],
  ['photo.gif', () => photo().png().toBuffer(), '仅支持 jpg、jpeg、png、webp 格式的图片'],
  ['cut-off.jpg', () => cutOff(photo().jpeg().toBuffer()), UNREADABLE],
  ['cut-off.png', () => cutOff(photo().png().toBuffer()), UNREADABLE],
  ['tiff.png', () => photo().tiff().toBuffer(), UNREADABLE],
  [
    'svg.png',
    () => Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'),
    UNREADABLE,
  ],
  ['empty.png', () => Buffer.alloc(0), UNREADABLE],
])('%s is stored as the browser shows it, or refused', async (name, makeBytes, expected) => {
  const { data, error } = await apply({ sourcePath: await store(name, makeBytes()) })
  const outcome = error?.message ?? {
    file: basename(data.state.wallpaperPath),
    naturalWidth: data.analysis.naturalWidth,
    corners: await readColours(readFileSync(data.state.wallpaperPath), [1900, 20], [20, 1060]),
  }
  expect(outcome).toEqual(expected)
})

test.each([
  ['grey', 'b-w', false],
  ['16 bits', 'rgb16', false],
  ['a palette', 'srgb', true],
])('the margins of a picture in %s are found', async (_, space, palette) => {
  const dot = paint(30, 40, (x, y) => (x === 10 && y === 20 ? 'red' : 'clear'))
  const { data } = await apply({
    sourcePath: await store('dot.png', dot.toColourspace(space).png({ palette }).toBuffer()),
  })
  // The content is a single pixel, so the scale is 640 / 1. offsetX is −10 × 640, and offsetY is
  // (360 − 640) / 2 − 20 × 640 = −12940.
  expect(data.viewport).toMatchObject({ minScale: 640, offsetX: -6400, offsetY: -12940 })
})

test('a cut ends at the edge of the picture, and what is no viewport or no bytes changes nothing', async () => {
  const sourcePath = await store(
    'wide.jpg',
    paint(1920, 1080, () => 'blue')
      .jpeg()
      .toBuffer(),
  )
  // At 0.64 the lowest cut runs from row 517.5 for 562.5 rows; rounding both up would end at 1081,
  // past the edge. At 0.1 the picture would fill just 192 × 108 of the viewport.
  for (const viewport of [
    { scale: 0.64, offsetY: -9000 },
    { scale: 0.1, minScale: 0.1 },
  ]) {
    const { data } = await apply({ sourcePath, viewport, extension: 'png' })
    expect([
      data.appliedExtension,
      await readColours(readFileSync(data.state.wallpaperPath), [1919, 1079]),
    ]).toEqual(['png', ['blue']])
  }
  const { data } = await apply({ bytes: [1, 2, 255], extension: ' PNG ' })
  expect(data).toMatchObject({ appliedExtension: ' PNG ', analysis: null, viewport: null })

  for (const payload of [
    {},
    { sourcePath, viewport: { scale: '1' } },
    { sourcePath, viewport: { offsetX: null } },
    { sourcePath, viewport: { maxScale: 0 } },
    { sourcePath, bytes: null, extension: 'png' },
    { bytes: [256], extension: 'png' },
    { bytes: [1.5], extension: 'png' },
    { bytes: [1] },
    { bytes: [1], extension: 'png', sourcePath: join(folder, 'missing.png') },
  ]) {
    expect(await apply(payload), JSON.stringify(payload)).toMatchObject({ exitCode: 10 })
  }
  // AQL/ is 1, 2, 255 in base64: the bytes were stored as given, and the refused payloads left
  // them in place.
  expect((await run('settings wallpaper-status')).data.wallpaperUrl).toBe('data:image/png;base64,AQL/')
})

test('nothing is stored for a user who was switched off while the picture was cut', async () => {
  const sourcePath = await store('late.png', photo().png().toBuffer())
  const context = createTestContext({ db: getDatabase(), runtime })
  const applying = applyWallpaperCommand(context, { sourcePath })
  // The command has run to its first await with the user still enabled, so UNAUTHORIZED can come
  // only from a check made after this update.
  context.db.prepare('UPDATE users SET is_enabled = 0 WHERE id = ?').run(context.actor!.id)
  expect((await applying).error?.code).toBe('UNAUTHORIZED')
})
