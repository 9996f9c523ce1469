/*
 * Gathers the settings of the desktop into one options object and hands it to
 * createChromiumPlatform. The icon and the built pages lie under the install folder, while the
 * data and documents folders come from a runtime context built for this call. Each kind of window
 * gets its own bridge script, and the print preview also its list of offered requests.
 */
import { join } from 'node:path'
import { mainBridgeScript } from '../../bridge/mainBridge.ts'
import { printPreviewBridgeScript } from '../../bridge/printPreviewBridge.ts'
import {
  type ChromiumPlatform,
  type ChromiumPlatformOptions,
  createChromiumPlatform,
} from '../../platform/chromium/chromiumPlatform.ts'
import { PRINT_PREVIEW_REQUESTS } from '../../shared/contracts/ipc.ts'
import { findExecutable, findInstallFolder, isDevelopmentRun } from '../runtime/installation.ts'
import { createNodeRuntimeContext } from '../runtime/runtimeContext.ts'

/** The real desktop. It starts a browser with the first window or dialog, so that a command without one needs none. */
export function createPlatform(options: Pick<ChromiumPlatformOptions, 'headless'> = {}): ChromiumPlatform {
  const { appDataPath, documentsPath } = createNodeRuntimeContext()
  // The caller's options are spread last, so a given headless goes over what stands before it;
  // with the default nothing is added and the key stays absent.
  return createChromiumPlatform({
    title: 'Zelk Accounting',
    iconFile: join(findInstallFolder(), 'resources', 'icon.svg'),
    applicationId: 'dev.zelk.accounting',
    uiFolder: join(findInstallFolder(), 'build', 'ui'),
    bridges: { main: mainBridgeScript, printPreview: printPreviewBridgeScript },
    offeredRequests: { printPreview: PRINT_PREVIEW_REQUESTS },
    // Only a command line leaves them unanswered.
    unansweredTexts: {
      printPreview:
        '命令行打开的预览仅供查看；请用 print update-settings、print print 或 print export-pdf 命令操作。',
    },
    appData: appDataPath,
    documents: documentsPath,
    executable: findExecutable(),
    isDevelopment: isDevelopmentRun,
    isPackaged: !isDevelopmentRun,
    ...options,
  })
}
