/*
 * Prepares the process and then takes one of two ways: a command line or the desktop. Folders are
 * chosen before the application is ready, and the runtime context is filled from them afterwards.
 * Windows are secured and the platform is provided before either way begins, so both can rely on
 * them.
 */
import { resolve } from 'node:path'
import { getEmbeddedCliArgv } from '../../cli/embedded.ts'
import type { Application } from '../../platform/application.ts'
import type { Platform } from '../../platform/platform.ts'
import { closeDatabase } from '../database/connection.ts'
import { providePlatform } from '../runtime/platformAccess.ts'
import { getRuntimeUserDataPath, PRODUCT_NAME, setRuntimeContext } from '../runtime/runtimeContext.ts'
import { secureWindows } from '../security/windowSecurity.ts'
import { installGlobalErrorLogging } from '../services/logs/globalErrorLogging.ts'
import { runCommandLine } from './commandLine.ts'

/** The life of the desktop executable: a command line after `--cli`, or else the desktop application. */
export async function startUp(platform: Platform): Promise<void> {
  const { application, windows } = platform
  chooseDataFolders(application)
  // The folder is passed as a function, so it is looked up when it is needed.
  installGlobalErrorLogging(platform, () => application.getPath('userData'))
  const commandLine = getEmbeddedCliArgv(application.argv)
  // Windows that a command opens and closes for its own work end nothing.
  let embeddedCliRunning = commandLine !== null
  // A command line closes the database and ends the process itself. Without the check, a helper
  // window closing in the middle of a command would take the database away from it.
  application.onAllWindowsClosed(() => {
    if (embeddedCliRunning) return
    closeDatabase()
    application.quit()
  })

  await application.whenReady()
  setRuntimeContext({
    productName: PRODUCT_NAME,
    appDataPath: application.getPath('appData'),
    documentsPath: application.getPath('documents'),
    userDataPath: application.getPath('userData'),
    executablePath: application.getPath('executable'),
    isDevelopment: application.isDevelopment,
    isPackaged: application.isPackaged,
  })
  secureWindows(windows)
  providePlatform(() => platform)

  if (commandLine) {
    await runCommandLine(platform, commandLine)
    // Reached with the process still alive only when a command has left a window open. From now on
    // the closing of the last window ends the process.
    embeddedCliRunning = false
    return
  }
  // Loaded only here, so a command line does not load the desktop's modules.
  const { startDesktop } = await import('./desktop.ts')
  await startDesktop(platform)
}

/** Tests and trials keep their books apart from the user's. */
function chooseDataFolders(application: Application): void {
  const appDataPath = process.env.ZELKACC_E2E_APPDATA_PATH?.trim()
  // A relative path is taken from the working directory; a missing or blank one leaves the
  // system's folder.
  if (appDataPath) application.setPath('appData', resolve(appDataPath))
  // Comes after the replacement above, because it is derived from appData: with appData at
  // /t/elsewhere, a run outside development gets /t/elsewhere/zelk-app.
  application.setPath(
    'userData',
    getRuntimeUserDataPath(application.getPath('appData'), application.isDevelopment),
  )
}
