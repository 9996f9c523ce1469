/*
 * Answers the print requests of main windows and of previews. A request first resolves who is
 * asking, either a preview bound to the job or a signed-in session, and with that access obtains
 * the job it may act on. The print operations then do the work. What they throw is turned into a
 * failure reply by answer, except for preparing, which replies with its command's result, and
 * disposing, which succeeds regardless.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import type { LegacyIpcResult } from '../../shared/contracts/reply.ts'
import { createErrorResult } from '../commands/framework/result.ts'
import {
  type AccessibleJob,
  type PrintAccess,
  requirePrintJob,
  requirePrintJobReady,
} from '../commands/printing/printAccess.ts'
import { preparePrintCommand } from '../commands/printing/printCommands.ts'
import {
  disposePrintJobForActor,
  exportPreparedJobPdfForActor,
  getPrintPdfDefaultPathForActor,
  getPrintPreviewModelForActor,
  openPrintPreviewForActor,
  updatePrintPreviewSettingsForActor,
} from '../commands/printing/printOperations.ts'
import {
  getPrintJobId,
  readJobId,
  readOutputPath,
  readPrinterChoice,
  readSettingsChanges,
  toJobId,
} from '../commands/printing/printPayloads.ts'
import { FILE_FILTERS } from '../services/exports/exportNames.ts'
import { describeJobStatus } from '../services/printing/jobs/printJob.ts'
import { printJobToSystem } from '../services/printing/windows/printOutputs.ts'
import { authorizePrintWindow } from '../services/printing/windows/printWindowAuthority.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, toLegacySuccess } from './replies.ts'
import { handleInvoke } from './typedInvoke.ts'
import { createCommandContextFromEvent, getSessionByEvent } from './windowSessions.ts'

/** Only preparing runs a command: a preview has no session, and acts on its job by its binding. */
export function registerPrintHandlers(services: IpcServices): void {
  // Refuses a job that is still being prepared. The id is used twice: to check the window's
  // binding and to find the job.
  const holdJob = (event: RequestEvent, jobId: string | undefined) =>
    requirePrintJobReady(resolvePrintAccess(services, event, jobId), jobId)

  handleInvoke(services, 'print:prepare', async (event, payload) => {
    const context = createCommandContextFromEvent(services, event)
    // There is no job id to pass yet, so access here cannot rest on a binding to a certain job.
    return toLegacySuccess(await preparePrintCommand(context, payload, resolvePrintAccess(services, event)))
  })

  handleInvoke(services, 'print:status', (event, id) =>
    answer(async () => {
      const jobId = toJobId(id)
      // This does not go through holdJob, which would refuse the very jobs whose progress a window
      // wants to follow.
      const job = requirePrintJob(resolvePrintAccess(services, event, jobId), jobId)
      return { success: true, ...describeJobStatus(job) }
    }),
  )

  handleInvoke(services, 'print:previewModel', (event, id) =>
    answer(async () => ({ success: true, model: getPrintPreviewModelForActor(holdJob(event, toJobId(id))) })),
  )

  handleInvoke(services, 'print:openPreview', (event, id) =>
    answer(async () => {
      await openPrintPreviewForActor(holdJob(event, toJobId(id)))
      return { success: true }
    }),
  )

  handleInvoke(services, 'print:updatePreviewSettings', (event, payload) =>
    answer(async () => {
      const held = holdJob(event, readJobId(payload))
      return {
        success: true,
        model: await updatePrintPreviewSettingsForActor(held, readSettingsChanges(payload)),
      }
    }),
  )

  handleInvoke(services, 'print:print', (event, payload) =>
    answer(async () => {
      // The payload may be the bare job id or an object that holds it beside the printer choices.
      const held = holdJob(event, getPrintJobId(payload))
      return printJobToSystem(held, readPrinterChoice(keepChoices(held, payload)))
    }),
  )

  handleInvoke(services, 'print:exportPdf', (event, payload) =>
    answer(async () => {
      const held = holdJob(event, getPrintJobId(payload))
      // A path named by the main window saves the dialog. For a preview the payload is dropped, so
      // the user is asked.
      const filePath =
        readOutputPath(keepChoices(held, payload)) ?? (await askForPdfPath(services, event, held))
      if (!filePath) return CANCELLED
      // The dialog may have been open for long, and the user may have signed out meanwhile, so
      // access is checked again before anything is written.
      held.assertAccess()
      return { success: true, ...(await exportPreparedJobPdfForActor(held, filePath)) }
    }),
  )

  handleInvoke(services, 'print:dispose', async (event, id) => {
    const jobId = toJobId(id)
    try {
      // A job that is unknown or not the window's own makes this throw; the window gets success
      // all the same.
      disposePrintJobForActor(resolvePrintAccess(services, event, jobId), jobId)
    } catch {
      // The job expires by itself.
    }
    return { success: true as const }
  })
}

function resolvePrintAccess(services: IpcServices, event: RequestEvent, jobId?: string): PrintAccess {
  return {
    runtime: services.runtime,
    getDatabase: () => services.getDatabase(),
    // This is worked out anew at each call, so a session that ends during a request is noticed by
    // the next check. The binding comes first, and the session counts only for a window that is
    // not a bound preview.
    identify: () => (authorizePrintWindow(event, jobId) ? 'boundWindow' : getSessionByEvent(services, event)),
  }
}

/** A preview shows texts that may come from an import: it never prints or writes a file without asking the user. */
function keepChoices({ access }: AccessibleJob, payload: unknown): unknown {
  // Without a payload, the readers of printer choices and output path find nothing to follow.
  return access.identify() === 'boundWindow' ? undefined : payload
}

function askForPdfPath(
  { dialogs }: IpcServices,
  event: RequestEvent,
  held: AccessibleJob,
): Promise<string | null> {
  // The dialog belongs to the asking window. Its answer is null when the user cancels, which the
  // export turns into CANCELLED.
  return dialogs.saveFile(event.window, {
    defaultPath: getPrintPdfDefaultPathForActor(held),
    filters: FILE_FILTERS.pdf,
  })
}

/**
 * The work is an async function, so an error thrown before its first await also arrives here as a
 * rejection. The const type parameter keeps success: true a literal in the reply's type.
 */
function answer<const Reply>(work: () => Promise<Reply>): Promise<Reply | LegacyIpcResult<never>> {
  return work().catch((thrown) =>
    toLegacySuccess<never>(
      createErrorResult(thrown instanceof Error ? thrown : new Error('打印任务访问失败')),
    ),
  )
}
