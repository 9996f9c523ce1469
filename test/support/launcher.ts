import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'

const root = resolve(import.meta.dirname, '../..')

export const LAUNCHER = resolve(root, 'bin', process.platform === 'win32' ? 'zelkacc.cmd' : 'zelkacc')

/** Builds what has changed: the launchers don't look. */
export function prepareBuild(): void {
  execFileSync(process.execPath, [resolve(root, 'scripts/prepare.mjs')], {
    stdio: ['ignore', 'ignore', 'inherit'],
  })
}

/** For a process of the installed application that is to keep all its data in this folder, on every system. */
export function buildInstalledEnvironment(appData: string, adminPassword: string): NodeJS.ProcessEnv {
  return {
    ...process.env,
    NODE_OPTIONS: '',
    XDG_CONFIG_HOME: appData,
    APPDATA: appData,
    HOME: appData,
    ZELKACC_INITIAL_ADMIN_PASSWORD: adminPassword,
  }
}
