import { execFileSync } from 'node:child_process'

const WSL_DRIVE_PATH_PATTERN = /^\/mnt\/([a-z])(?:\/(.*))?$/is
const PATH_TOOL_WAIT_MS = 3000

/** What decides how a Linux path is read; tests hand in another machine. */
export interface PathHost {
  isWindows: boolean
  /** Names the Linux subsystem in which the path was typed. */
  wslDistribution: string | undefined
  /** Asks the Linux subsystem for the Windows form of a path; may fail. */
  convertPath(path: string): string
}

const THIS_HOST: PathHost = {
  isWindows: process.platform === 'win32',
  wslDistribution: process.env.ZELKACC_WSL_DISTRO_NAME,
  convertPath: convertPosixPathWithWslPath,
}

/** On Windows, the path under which a file of the Linux subsystem can be opened; elsewhere the path as typed. */
export function normalizeCliPayloadFilePath(path: string, host = THIS_HOST): string {
  if (!host.isWindows) return path
  const drive = WSL_DRIVE_PATH_PATTERN.exec(path)
  if (drive) return `${drive[1]!.toUpperCase()}:\\${toWindowsSeparators(drive[2] ?? '')}`
  if (!path.startsWith('/') || path.startsWith('//')) return path
  const distribution = host.wslDistribution?.trim()
  if (distribution) return `\\\\wsl.localhost\\${distribution}${toWindowsSeparators(path)}`
  try {
    return host.convertPath(path).trim() || path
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

function toWindowsSeparators(path: string): string {
  return path.replaceAll('/', '\\')
}
