import { posix, win32 } from 'node:path'
import {
  findDrivePath,
  getPathHost,
  isLinuxPath,
  type PathHost,
  toDistributionPath,
} from '../../files/linuxSubsystemPath.ts'
import { invalid } from '../../runtime/commandError.ts'

/** What is wrong with a path, in the words of the command that asks for it. */
export interface FilePathMessages {
  missing: string
  notAbsolute: string
  withoutDrive: string
}

const FILE_MESSAGES: FilePathMessages = {
  missing: '文件路径不能为空',
  notAbsolute: '文件必须使用显式绝对路径',
  withoutDrive: '文件必须明确盘符或完整 UNC 共享路径',
}

/**
 * The file that a user names in a payload: always a whole path, never completed from the folder in which the
 * process happens to run. Whether the file exists is the command's own question.
 */
export function normalizeExplicitFilePath(
  value: unknown,
  messages: FilePathMessages = FILE_MESSAGES,
  host: PathHost = getPathHost(),
): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw invalid(messages.missing)
  return host.isWindows
    ? normalizeWindowsPath(text, messages, host.wslDistribution)
    : normalizePosixPath(text, messages)
}

function normalizePosixPath(text: string, messages: FilePathMessages): string {
  if (/^(?:[a-z]:[\\/]|\\\\)/i.test(text)) throw invalid('当前平台不能直接使用 Windows 路径')
  if (!posix.isAbsolute(text)) throw invalid(messages.notAbsolute)
  return posix.normalize(text)
}

function normalizeWindowsPath(text: string, messages: FilePathMessages, distribution?: string): string {
  const path = mapLinuxSubsystemPath(text, distribution)
  if (!win32.isAbsolute(path)) throw invalid(messages.notAbsolute)
  const normalized = win32.normalize(path)
  if (!/^(?:[a-z]:\\|\\\\[^\\]+\\[^\\]+\\)/i.test(normalized)) throw invalid(messages.withoutDrive)
  return normalized
}

function mapLinuxSubsystemPath(text: string, distribution?: string): string {
  const drivePath = findDrivePath(text)
  if (drivePath) return drivePath
  if (!isLinuxPath(text)) return text
  const name = distribution?.trim() ?? ''
  if (!/^[a-z0-9_ .-]+$/i.test(name)) throw invalid('WSL 原生路径需要明确发行版名称')
  return toDistributionPath(text, name)
}
