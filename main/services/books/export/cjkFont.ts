import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { win32 } from 'node:path'
import { promisify } from 'node:util'
import { create, type Font } from 'fontkit'

/** The machine on which a font is sought. */
export interface FontHost {
  platform: NodeJS.Platform
  windowsFolder: string | undefined
  readFile(path: string): Promise<Buffer>
  /** The files of Chinese fonts that the system itself knows of. */
  listInstalled(): Promise<string[]>
}

const WINDOWS_FILES = ['simhei.ttf', 'msyh.ttf', 'arialuni.ttf', 'simsun.ttc', 'msyh.ttc']
const MACOS_PATHS = [
  '/System/Library/Fonts/Hiragino Sans GB.ttc',
  '/System/Library/Fonts/STHeiti Light.ttc',
  '/System/Library/Fonts/PingFang.ttc',
]
const LINUX_PATHS = [
  '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.otf',
  '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc',
  '/usr/share/fonts/truetype/noto/NotoSansCJK-Regular.ttc',
  '/usr/share/fonts/truetype/wqy/wqy-zenhei.ttc',
]

/** NotoSansCJKsc-Regular, PingFangSC-Regular, HiraginoSansGB-W3 */
const SIMPLIFIED_FACE = /(sc|SC|GB)(-|$)/

/** Some systems bring a Chinese font without digits, meant only to fill in for others: every amount would be boxes. */
const NEEDED_CHARACTERS = [...'账0123456789.,-A']

const THIS_MACHINE: FontHost = {
  platform: process.platform,
  windowsFolder: process.env.WINDIR,
  readFile,
  listInstalled: listByFontconfig,
}

/** The first of the system's Chinese fonts that can be loaded and can write a book. */
export async function findCjkFont(host: FontHost = THIS_MACHINE): Promise<Font | undefined> {
  for await (const path of listCandidates(host)) {
    try {
      const file = create(await host.readFile(path))
      const faces = 'fonts' in file ? file.fonts : [file]
      const face = faces.find(({ postscriptName }) => SIMPLIFIED_FACE.test(postscriptName ?? '')) ?? faces[0]
      if (NEEDED_CHARACTERS.every((character) => face?.hasGlyphForCodePoint(character.charCodeAt(0))))
        return face
    } catch {
      // Not there, or damaged: the next one may serve.
    }
  }
  return undefined
}

async function* listCandidates(host: FontHost): AsyncGenerator<string> {
  if (host.platform === 'win32') {
    yield* WINDOWS_FILES.map((name) => win32.join(host.windowsFolder || 'C:\\Windows', 'Fonts', name))
  } else if (host.platform === 'darwin') yield* MACOS_PATHS
  else {
    yield* LINUX_PATHS
    yield* await host.listInstalled().catch(() => [])
  }
}

/** Regular weights first: by name alone, a book would come out bold. */
export async function listByFontconfig(): Promise<string[]> {
  const words = ['--format', '%{file}\\n', ':lang=zh-cn']
  const { stdout } = await promisify(execFile)('fc-list', words, { timeout: 5000 })
  const paths = [...new Set(stdout.split('\n').filter(Boolean))].sort()
  return paths.sort((a, b) => Number(/regular/i.test(b)) - Number(/regular/i.test(a)))
}
