import { expect, test } from 'vitest'
import { normalizeCliPayloadFilePath } from './payloadFilePath.ts'

test.each([
  ['/mnt/d/out/v.json', undefined, 'D:\\out\\v.json'],
  ['/mnt/D', undefined, 'D:\\'],
  ['/mnt/data/v.json', ' Ubuntu ', '\\\\wsl.localhost\\Ubuntu\\mnt\\data\\v.json'],
  ['/home/u/v.json', undefined, 'X:\\tool'],
  ['/hangs', undefined, '/hangs'],
  ['//server/share/v.json', 'Ubuntu', '//server/share/v.json'],
  ['out\\v.json', 'Ubuntu', 'out\\v.json'],
])('on Windows %s with distribution %s opens %s', (path, wslDistribution, opened) => {
  // The line break after the answer must be trimmed off, and a tool that throws must leave the
  // path as typed.
  const convertPath = (typed: string) => {
    if (typed === '/hangs') throw new Error('ETIMEDOUT')
    return 'X:\\tool\r\n'
  }
  expect(normalizeCliPayloadFilePath(path, { isWindows: true, wslDistribution }, convertPath)).toBe(opened)
})
