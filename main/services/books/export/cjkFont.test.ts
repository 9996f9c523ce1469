/*
 * Checks the search for a Chinese font and what the PDF writer does without one. The search runs
 * against made-up hosts, so the lists of other platforms can be tried on one machine; the sound
 * font itself is a real file of the system.
 */
import { readFile } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { readPdf } from '../../../../test/support/readPdf.ts'
import { type FontHost, findCjkFont, listByFontconfig } from './cjkFont.ts'
import { normalizeBookQueryExportPayload } from './exportTable.ts'
import { writeBookExportPdf } from './writePdf.ts'

/**
 * Where fc-list is missing or fails, the list is empty, no sound font is found, and the tests that
 * need one are skipped.
 */
const installed = await listByFontconfig().catch(() => [])
const soundFont = installed.find((path) => path.includes('NotoSansCJK-Regular'))
const testWithNotoSans = test.skipIf(!soundFont)

// The number counts the files read up to the sound one: simsun.ttc stands fourth in the Windows
// list, and on Linux own.ttc follows four fixed paths, which makes 5.
testWithNotoSans.each<[Partial<FontHost>, string, number]>([
  [{ platform: 'win32', windowsFolder: 'D:\\Win' }, 'D:\\Win\\Fonts\\simsun.ttc', 4],
  [{ platform: 'win32' }, 'C:\\Windows\\Fonts\\simhei.ttf', 1],
  [{ platform: 'darwin' }, '/System/Library/Fonts/PingFang.ttc', 3],
  [{ platform: 'linux' }, '/opt/fonts/own.ttc', 5],
])('on %o the fonts before %s are passed over when damaged', async (system, soundPath, tries) => {
  const sound = await readFile(soundFont!)
  const tried: string[] = []
  const font = await findCjkFont({
    platform: 'linux',
    windowsFolder: undefined,
    listInstalled: async () => ['/opt/fonts/own.ttc'],
    async readFile(path) {
      tried.push(path)
      return path === soundPath ? sound : Buffer.from('no font at all')
    },
    ...system,
  })
  expect([font?.postscriptName, tried.length]).toEqual(['NotoSansCJKsc-Regular', tries])
})

testWithNotoSans('a Chinese font without digits is no font for a book', async () => {
  const font = await readFile(soundFont!)
  // Its faces map the characters 0x20 to 0x7e to the glyphs from 1 on; that range is made to end at the blank.
  const asciiRange = Buffer.from('000000200000007e00000001', 'hex')
  // Byte 7 is the low byte of the range's end. Once changed, the place no longer matches, so
  // searching again from the same spot moves on.
  for (let at = font.indexOf(asciiRange); at >= 0; at = font.indexOf(asciiRange, at)) font[at + 7] = 0x20
  const host = { windowsFolder: undefined, listInstalled: async () => [], readFile: async () => font }
  expect((await findCjkFont({ platform: 'darwin', ...host }))?.postscriptName).toBeUndefined()
})

test('without a Chinese font only a table in Latin letters is written', async () => {
  async function write(value: string) {
    const stream = new PassThrough()
    const table = { title: 'Journal', columns: [{ label: 'Text' }], rows: [{ cells: [{ value }] }] }
    const writing = writeBookExportPdf(stream, normalizeBookQueryExportPayload(table), async () => undefined)
    // The stream is read while the PDF is written, so a full buffer can't stall the writer. A
    // failed write rejects the whole at once.
    return (await Promise.all([buffer(stream), writing]))[0]
  }
  expect(readPdf(await write('Café'))[0]?.text).toContain('Café')
  await expect(write('现金')).rejects.toThrow('未找到可用的中文字体，无法导出 PDF')
})
