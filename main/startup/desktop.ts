/*
 * Opens the books, then registers the request handlers, then shows the main window. The order
 * matters: a failure with the books leaves no window behind, and the page finds its handlers when
 * it loads. An error from any of these steps lands in one catch, which closes the database and
 * then either quits or exits with FAILURE.
 */
import { FAILURE } from '../../cli/exitCode.ts'
import { openBooks } from '../../cli/openBooks.ts'
import type { Platform } from '../../platform/platform.ts'
import { WindowsUnavailableError } from '../../platform/windowsUnavailableError.ts'
import { closeDatabase, getDatabase } from '../database/connection.ts'
import { registerIpcHandlers } from '../ipc/registerIpcHandlers.ts'
import { explainError } from '../runtime/explainError.ts'
import { getRuntimeContext } from '../runtime/runtimeContext.ts'
import { InitialPasswordRequiredError } from '../services/databaseStart/initialPassword.ts'
import { flushPendingRestoreLog } from '../services/databaseStart/pendingRestoreLog.ts'
import { openMainWindow } from './mainWindow.ts'

const WELCOME = '欢迎使用 Zelk Accounting'

/** The desktop application: opens the books, answers the windows' requests and shows the main window. */
export async function startDesktop(platform: Platform): Promise<void> {
  const { application, dialogs } = platform
  try {
    await openBooks({
      askPassword: () =>
        dialogs.askNewPassword({ title: WELCOME, message: '首次使用，请为管理员 admin 设置初始密码。' }),
      tell: (message) =>
        dialogs.showMessage(null, { type: 'info', title: WELCOME, message, buttons: ['确定'] }),
    })
    flushPendingRestoreLog()
    registerIpcHandlers({
      ...platform,
      runtime: getRuntimeContext(),
      getDatabase,
      windowSessions: new Map(),
    })
    await openMainWindow(platform)
  } catch (error) {
    // Comes before the branches, so the database is closed on each way out, also while an error
    // dialog waits for its user.
    closeDatabase()
    // The user has left the question open: the next start asks it again.
    if (error instanceof InitialPasswordRequiredError) return application.quit()
    // A dialog needs a browser just as a window does, so here the console is the only place left
    // for the message.
    if (error instanceof WindowsUnavailableError) console.error(error.message)
    else
      await dialogs.showError(
        '启动失败',
        explainError(error, '初始化数据库失败，请检查安装目录与数据目录权限。'),
      )
    application.exit(FAILURE)
  }
}
