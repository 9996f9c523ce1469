/*
 * Runs findUnfitWindowsName over paths and expects the first unfit name, or undefined.
 */
import { expect, test } from 'vitest'
import { findUnfitWindowsName } from './windowsNames.ts'

// The slash in the sixth path separates too, so A passes and B:公司? is named.
test.each([
  ['C:\\导出\\二〇二六 年\\console.xlsx', undefined],
  ['c:/导出/../账簿.xlsx', undefined],
  ['\\\\server\\share\\账簿.xlsx', undefined],
  ['\\\\?\\D:\\账簿.xlsx', undefined],
  ['.\\账簿.xlsx', undefined],
  ['C:\\导出\\A/B:公司?\\账簿.xlsx', 'B:公司?'],
  ['C:\\导出\\A:B.xlsx', 'A:B.xlsx'],
  ['C:\\导出\\NUL.xlsx', 'NUL.xlsx'],
  ['C:\\导出 \\账簿.xlsx', '导出 '],
  ['C:导出账簿.xlsx', 'C:导出账簿.xlsx'],
])('the unfit name in %s is %s', (path, name) => {
  expect(findUnfitWindowsName(path)).toBe(name)
})
