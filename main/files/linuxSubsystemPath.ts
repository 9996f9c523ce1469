/** A Windows process is handed Linux paths where the user works in the machine's Linux subsystem. */
export interface PathHost {
  isWindows: boolean
  /** Names the Linux subsystem in which a path was typed. */
  wslDistribution: string | undefined
}

export function getPathHost(): PathHost {
  return { isWindows: process.platform === 'win32', wslDistribution: process.env.ZELKACC_WSL_DISTRO_NAME }
}

/** The subsystem shows Windows' drives below /mnt: `/mnt/c/a.pdf` is `C:\a.pdf`. Undefined for any other path. */
export function findDrivePath(path: string): string | undefined {
  const drive = /^\/mnt\/([a-z])(?:\/(.*))?$/is.exec(path)
  return drive ? `${drive[1]!.toUpperCase()}:\\${toBackslashes(drive[2] ?? '')}` : undefined
}

/** Two slashes begin a share of Windows. */
export function isLinuxPath(path: string): boolean {
  return /^\/(?!\/)/.test(path)
}

/** Where Windows finds a file that only the subsystem has. */
export function toDistributionPath(path: string, distribution: string): string {
  return `\\\\wsl.localhost\\${distribution}${toBackslashes(path)}`
}

function toBackslashes(path: string): string {
  return path.replaceAll('/', '\\')
}
