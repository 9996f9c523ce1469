/*
 * Checks how a typed output path is rewritten for Windows. The host is passed in, so the cases
 * don't depend on the system that runs them. A blank distribution counts as none, and /mnt/cd is
 * no drive.
 */
import { expect, test } from 'vitest'
import { normalizeTaxTemplateOutputPath } from './taxTemplatePaths.ts'

test.each([
  ['/mnt/d/报表/x.xlsx', true, undefined, 'D:\\报表\\x.xlsx'],
  ['/home/a/x.xlsx', true, ' Ubuntu ', '\\\\wsl.localhost\\Ubuntu\\home\\a\\x.xlsx'],
  ['//server/share/x.xlsx', true, 'Ubuntu', '//server/share/x.xlsx'],
  ['/mnt/cd/x.xlsx', true, ' ', '/mnt/cd/x.xlsx'],
  ['/mnt/d/x.xlsx', false, 'Ubuntu', '/mnt/d/x.xlsx'],
])('the file %s, on Windows: %s, typed in %s', (path, isWindows, wslDistribution, expected) => {
  expect(normalizeTaxTemplateOutputPath(path, { isWindows, wslDistribution })).toBe(expected)
})
