import { dirname, join, resolve } from 'node:path'
import { createNodeRuntimeContext, type RuntimeContext } from './runtimeContext.ts'

/** Only development runs the sources as they are. */
export const isDevelopmentRun = !import.meta.env?.PROD

/** The folder of the application, found from the entry that this process runs. */
export function findInstallFolder(): string {
  return resolve(dirname(process.argv[1]!), isDevelopmentRun ? '..' : '../..')
}

/** The file with which users start the desktop application. */
export function findExecutable(): string {
  return join(findInstallFolder(), 'bin', 'zelk-accounting')
}

/** The script that this file runs. */
export function findDesktopEntry(executablePath: string): string {
  return resolve(dirname(executablePath), '../build/main/start.js')
}

/** The installed command line works on the desktop's books. */
export function createInstalledRuntimeContext(): RuntimeContext {
  return createNodeRuntimeContext({ isDevelopment: false, executablePath: findExecutable() })
}
