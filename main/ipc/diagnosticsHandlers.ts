import { RENDERER_ERROR_MESSAGE } from '../../shared/contracts/ipc.ts'
import type { RendererErrorReport } from '../../shared/contracts/rendererErrorReport.ts'
import { writeRendererErrorLog } from '../services/logs/errorLog.ts'
import type { IpcServices } from './ipcServices.ts'

/** Puts the errors that no screen has caught into the error log, whoever is signed in. */
export function registerDiagnosticsHandlers({
  messages,
  runtime,
}: Pick<IpcServices, 'messages' | 'runtime'>): void {
  messages.onMessage(RENDERER_ERROR_MESSAGE, (_event, report) => {
    try {
      writeRendererErrorLog(runtime.userDataPath, report as RendererErrorReport)
    } catch {
      // The page cannot help it, and an error told to it would come back as another report.
    }
  })
}
