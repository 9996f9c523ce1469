import { execFileSync } from 'node:child_process'
import {
  findDrivePath,
  getPathHost,
  isLinuxPath,
  type PathHost,
  toDistributionPath,
} from '../../files/linuxSubsystemPath.ts'

const PATH_TOOL_WAIT_MS = 3000

/** On Windows, the path under which a file of the Linux subsystem can be opened; elsewhere the path as typed. */
export function normalizeCliPayloadFilePath(
  path: string,
  { isWindows, wslDistribution }: PathHost = getPathHost(),
  convertPath = convertPosixPathWithWslPath,
): string {
  if (!isWindows) return path
  const drivePath = findDrivePath(path)
  if (drivePath) return drivePath
  if (!isLinuxPath(path)) return path
  const distribution = wslDistribution?.trim()
  if (distribution) return toDistributionPath(path, distribution)
  try {
    return convertPath(path).trim() || path
  } catch {
    return path
  }
}

/** `--exec` hands the path over as it is; without it the Linux user's shell would read it, and run what it holds. */
function convertPosixPathWithWslPath(path: string): string {
  return execFileSync('wsl.exe', ['--exec', 'wslpath', '-w', path], {
    encoding: 'utf8',
    timeout: PATH_TOOL_WAIT_MS,
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
}
