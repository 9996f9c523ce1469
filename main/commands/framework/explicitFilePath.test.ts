/*
 * Pins how a typed path becomes one absolute path, or which message refuses it. The host is passed
 * in instead of being detected, so the rules of both platforms run on any machine.
 */
import { expect, test } from 'vitest'
import { normalizeExplicitFilePath } from './explicitFilePath.ts'

const LINUX = { isWindows: false, wslDistribution: undefined }
const WINDOWS = { isWindows: true, wslDistribution: undefined }
/**
 * The blanks are deliberate: the name is trimmed before it goes into the network path.
 */
const WITH_UBUNTU = { isWindows: true, wslDistribution: ' Ubuntu-24.04 ' }

test.each([
  [' /a/../b//c.csv ', LINUX, '/b/c.csv'],
  ['/mnt/c/Users/a/b.pdf', WINDOWS, 'C:\\Users\\a\\b.pdf'],
  ['/mnt/d', WINDOWS, 'D:\\'],
  ['/home/a/b.pdf', WITH_UBUNTU, '\\\\wsl.localhost\\Ubuntu-24.04\\home\\a\\b.pdf'],
  ['//server/share/./b.pdf', WINDOWS, '\\\\server\\share\\b.pdf'],
  ['c:/账簿/b.pdf', WINDOWS, 'c:\\账簿\\b.pdf'],
])('%j names one file', (path, host, expected) => {
  expect(normalizeExplicitFilePath(path, undefined, host)).toBe(expected)
})

// Node counts '\b.pdf' as absolute on Windows, so it passes the first check and fails the one for
// a drive or share; 'c:b.pdf' depends on the drive's current folder and already fails the first.
test.each([
  [undefined, LINUX, '文件路径不能为空'],
  ['  ', LINUX, '文件路径不能为空'],
  ['b.pdf', LINUX, '文件必须使用显式绝对路径'],
  ['D:/b.pdf', LINUX, '当前平台不能直接使用 Windows 路径'],
  ['\\\\server\\share\\b.pdf', LINUX, '当前平台不能直接使用 Windows 路径'],
  ['c:b.pdf', WINDOWS, '文件必须使用显式绝对路径'],
  ['\\b.pdf', WINDOWS, '文件必须明确盘符或完整 UNC 共享路径'],
  ['/home/a/b.pdf', WINDOWS, 'WSL 原生路径需要明确发行版名称'],
  ['/home/a/b.pdf', { isWindows: true, wslDistribution: '..\\evil' }, 'WSL 原生路径需要明确发行版名称'],
])('%j is refused', (path, host, message) => {
  expect(() => normalizeExplicitFilePath(path, undefined, host)).toThrow(
    expect.objectContaining({ code: 'VALIDATION_ERROR', message }),
  )
})
