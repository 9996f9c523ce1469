/*
 * Reads the relative imports out of the source text and checks them against two ordered lists of
 * layers, then follows them from file to file in search of circles. Paths are kept relative to the
 * root with forward slashes, so that files, imports and layers can be compared as plain text.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { expect, test } from 'vitest'

const root = resolve(import.meta.dirname, '..')

// The two sides of the bridge, each from its lowest layer up. A file belongs to the longest path that it starts
// with, and imports from its own layer and from those before it.
const MAIN_SIDE = [
  'shared/',
  'platform/',
  'main/runtime/',
  'main/files/',
  'main/database/',
  'main/security/',
  'main/services/',
  'main/commands/framework/',
  'main/commands/',
  'main/ipc/',
  'cli/',
  'platform/chromium/',
  'bridge/',
  'main/startup/',
  'main/',
]
const PAGE_SIDE = [
  'shared/',
  'bridge/',
  'renderer/state/',
  'renderer/ui/',
  'renderer/features/',
  'renderer/frame/',
  'renderer/',
]

const SOURCES = ['shared', 'platform', 'main', 'cli', 'bridge', 'renderer'].flatMap(listSources)
const IMPORTS = new Map(SOURCES.map((file) => [file, listRelativeImports(file)]))

test('imports run one way through the layers', () => {
  const forbidden = [...IMPORTS].flatMap(([file, imports]) =>
    imports.filter((imported) => !isAllowed(file, imported)).map((imported) => `${file} imports ${imported}`),
  )
  expect(forbidden).toEqual([])
})

test('no files import each other in a circle', () => {
  const circles: string[] = []
  const visited = new Set<string>()
  function visit(file: string, way: string[]) {
    // This check comes before the one for visited files, because a file on the way has been
    // visited too and its circle would go unnoticed. The slice drops the files that merely lead
    // into the circle.
    if (way.includes(file)) circles.push([...way.slice(way.indexOf(file)), file].join(' → '))
    if (visited.has(file)) return
    visited.add(file)
    for (const imported of IMPORTS.get(file) ?? []) visit(imported, [...way, file])
  }
  for (const file of SOURCES) visit(file, [])
  expect(circles).toEqual([])
})

function isAllowed(file: string, imported: string): boolean {
  // Features do not know each other: what two of them share belongs in the layers below.
  if ([file, imported].every((path) => path.startsWith('renderer/features/')))
    return imported.split('/')[2] === file.split('/')[2]
  // The window engine knows no bookkeeping.
  if (file.startsWith('platform/') && /^(main|cli)\//.test(imported)) return false
  // Bridge files are judged by the page's list, so they reach `shared/` and `bridge/` alone. A
  // path outside the chosen list gets −1 and is refused.
  const side = /^(renderer|bridge)\//.test(file) ? PAGE_SIDE : MAIN_SIDE
  const importedLayer = findLayer(side, imported)
  return importedLayer >= 0 && importedLayer <= findLayer(side, file)
}

function findLayer(side: string[], file: string): number {
  // `main/commands/framework/types.ts` also starts with `main/commands/` and `main/`; the longest
  // path puts it below the other commands.
  const [longest] = side.filter((path) => file.startsWith(path)).sort((a, b) => b.length - a.length)
  return longest ? side.indexOf(longest) : -1
}

function listSources(folder: string): string[] {
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap((entry) => {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) return listSources(path)
    return /\.tsx?$/.test(entry.name) && !/\.test\.tsx?$/.test(entry.name) ? [path] : []
  })
}

function listRelativeImports(file: string): string[] {
  const text = readFileSync(join(root, file), 'utf8')
  // Finds static, bare and dynamic imports as well as re-exports, in single quotes; packages don't
  // start with a dot and are passed over.
  return [...text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)].map((match) =>
    relative(root, resolve(root, dirname(file), match[1]!)).replaceAll('\\', '/'),
  )
}
