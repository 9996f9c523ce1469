import { isAbsolute, join, parse, relative, resolve, sep, win32 } from 'node:path'
import { isWindowsName } from '../../shared/windowsNames.ts'
import { findEntryAt } from './possiblePath.ts'

/**
 * Turns a relative path from a plan, a manifest or a package into an absolute path that lies below the base
 * and is reached through no link. What does not exist yet is allowed.
 */
export function resolveContainedPath(basePath: string, untrustedPath: unknown): string {
  if (
    typeof untrustedPath !== 'string' ||
    untrustedPath.includes('\\') ||
    untrustedPath.startsWith('/') ||
    win32.isAbsolute(untrustedPath)
  ) {
    throw new Error('仅允许受控相对路径，禁止绝对路径或混合分隔符')
  }
  const segments = untrustedPath.split('/')
  segments.forEach(validateSegment)

  const base = resolve(basePath)
  const target = join(base, ...segments)
  const fromBase = relative(base, target)
  if (!fromBase || fromBase === '..' || fromBase.startsWith(`..${sep}`) || isAbsolute(fromBase)) {
    throw new Error('路径越出受控目录')
  }
  assertReachedWithoutLinks(target)
  return target
}

/** For names that must stand for a file in a known folder, such as the stored name of an attachment. */
export function requireStoredFilename(value: unknown): asserts value is string {
  if (typeof value !== 'string' || /[/\\]/.test(value)) throw new Error('stored_name 必须是纯文件名')
  validateSegment(value)
}

function validateSegment(segment: string): void {
  if (!isWindowsName(segment)) throw new Error('不安全的相对路径名称')
}

export function assertReachedWithoutLinks(target: string): void {
  const link = findLinkOnWay(target)
  if (link) throw new Error(`路径中不能有链接：${link}`)
}

/** Looks at every folder on the way, from the root down, and at the target itself: a link anywhere leads elsewhere. */
export function findLinkOnWay(target: string): string | undefined {
  const { root } = parse(target)
  let prefix = root
  for (const segment of ['', ...target.slice(root.length).split(sep)]) {
    prefix = join(prefix, segment)
    const entry = findEntryAt(prefix)
    if (!entry) return undefined
    if (entry.isSymbolicLink()) return prefix
  }
  return undefined
}
