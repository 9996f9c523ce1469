import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { expect, test } from 'vitest'

const root = resolve(import.meta.dirname, '..')

/** Each layer, by the start of its paths, with the layers it may import beside itself. First match wins. */
const LAYERS: [path: string, mayImport: string[]][] = [
  ['shared/', []],
  ['platform/chromium/', ['platform/', 'shared/']],
  ['platform/', ['shared/']],
  ['main/commands/commandError.ts', ['shared/']],
  ['main/runtime/', ['platform/', 'shared/', 'main/commands/commandError.ts']],
  [
    'main/database/',
    [
      'main/runtime/',
      'main/security/',
      'main/services/',
      'platform/',
      'shared/',
      'main/commands/commandError.ts',
    ],
  ],
  [
    'main/security/',
    [
      'main/runtime/',
      'main/database/',
      'platform/',
      'shared/',
      'main/commands/commandError.ts',
      'main/commands/types.ts',
    ],
  ],
  [
    'main/services/',
    [
      'main/runtime/',
      'main/database/',
      'main/security/',
      'platform/',
      'shared/',
      'main/commands/commandError.ts',
      'main/commands/types.ts',
    ],
  ],
  [
    'main/commands/',
    ['main/services/', 'main/runtime/', 'main/database/', 'main/security/', 'platform/', 'shared/'],
  ],
  [
    'main/ipc/',
    [
      'main/commands/',
      'main/services/',
      'main/runtime/',
      'main/database/',
      'main/security/',
      'platform/',
      'shared/',
    ],
  ],
  [
    'cli/',
    [
      'main/commands/',
      'main/services/',
      'main/runtime/',
      'main/database/',
      'main/security/',
      'platform/',
      'shared/',
    ],
  ],
  ['main/startup/', ['main/', 'cli/', 'platform/', 'bridge/', 'shared/']],
  ['main/', ['main/', 'bridge/', 'cli/', 'platform/', 'shared/']],
  ['bridge/', ['shared/']],
  ['renderer/state/', ['bridge/', 'shared/']],
  ['renderer/ui/', ['renderer/state/', 'bridge/', 'shared/']],
  ['renderer/features/', ['renderer/ui/', 'renderer/state/', 'bridge/', 'shared/']],
  ['renderer/', ['renderer/', 'bridge/', 'shared/']],
]

function listSources(folder: string): string[] {
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap((entry) => {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) return listSources(path)
    return /\.tsx?$/.test(entry.name) && !/\.test\.tsx?$/.test(entry.name) ? [path] : []
  })
}

function relativeImports(file: string): string[] {
  const text = readFileSync(join(root, file), 'utf8')
  return [...text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)].map((match) =>
    relative(root, resolve(root, dirname(file), match[1]!)).replaceAll('\\', '/'),
  )
}

function isAllowed(file: string, imported: string): boolean {
  const layer = LAYERS.find(([path]) => file.startsWith(path))
  if (!layer) return true
  const [own, others] = layer
  // Features do not know each other: what two of them share belongs in the layers below.
  if (own === 'renderer/features/' && imported.startsWith(own))
    return imported.split('/')[2] === file.split('/')[2]
  return [own, ...others].some((path) => imported.startsWith(path))
}

test('imports run one way through the layers', () => {
  const forbidden = ['shared', 'platform', 'main', 'cli', 'bridge', 'renderer']
    .flatMap(listSources)
    .flatMap((file) => relativeImports(file).map((imported) => [file, imported] as const))
    .filter(([file, imported]) => !isAllowed(file, imported))
    .map(([file, imported]) => `${file} imports ${imported}`)
  expect(forbidden).toEqual([])
})
