/*
 * Runs the printing commands: each reads its payload, finds the job it names and hands the work to
 * the job operations, the preparation or the system printer. All of them go through
 * withPrintAccess, which asks for an actor before the payload is looked at and then passes on the
 * access made from the context. Preparing comes first, as it yields the job id that the other
 * commands take. Status and disposal accept a job in any state, while the rest demand one that is
 * ready.
 */
import { appendCliE2eEvent, shouldDryRunCliE2eDesktopActions } from '../../runtime/cliE2eEvents.ts'
import { refusal } from '../../runtime/commandError.ts'
import { requestEmbeddedCliKeepAlive } from '../../runtime/embeddedCliState.ts'
import { describeJobStatus } from '../../services/printing/jobs/printJob.ts'
import { printJobToSystem } from '../../services/printing/windows/printOutputs.ts'
import { requireCommandActor } from '../framework/authz.ts'
import { withCommandResult } from '../framework/result.ts'
import type { CommandContext, CommandResult } from '../framework/types.ts'
import { getCommandAccess, type PrintAccess, requirePrintJob, requirePrintJobReady } from './printAccess.ts'
import {
  disposePrintJobForActor,
  exportPreparedJobHtmlForActor,
  exportPreparedJobPdfForActor,
  getPrintPreviewModelForActor,
  openPrintPreviewForActor,
  updatePrintPreviewSettingsForActor,
} from './printOperations.ts'
import {
  getPrintJobId,
  readJobId,
  readOutputPath,
  readPreparePayload,
  readPrinterChoice,
  readSettingsChanges,
} from './printPayloads.ts'
import { preparePrintJobForActor } from './printPreparation.ts'

// Printing needs no permission but the ledger, and leaves no row in the operation log.

/** Succeeds also when the pages could not be made: the job's status tells. */
export function preparePrintCommand(context: CommandContext, payload?: unknown, access?: PrintAccess) {
  // An access handed in by the caller wins over the one made from the context, but the actor is
  // taken from the context either way.
  return withPrintAccess(context, (ownAccess) =>
    preparePrintJobForActor(
      access ?? ownAccess,
      requireCommandActor(context.actor),
      readPreparePayload(payload),
    ),
  )
}

export function getPrintJobStatusCommand(context: CommandContext, payload?: unknown) {
  // Asks for the job alone, not for a ready one, because a window calls this while the job is
  // still 'preparing' and must also learn that it 'failed'.
  return withPrintAccess(context, (access) => describeJobStatus(requirePrintJob(access, readJobId(payload))))
}

export function getPrintPreviewModelCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, (access) =>
    getPrintPreviewModelForActor(requirePrintJobReady(access, readJobId(payload))),
  )
}

export function updatePrintPreviewSettingsCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, (access) => {
    // Settings of the wrong form are refused here, before the job is looked up or laid out.
    const changes = readSettingsChanges(payload)
    return updatePrintPreviewSettingsForActor(requirePrintJobReady(access, readJobId(payload)), changes)
  })
}

export function openPrintPreviewCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, async (access) => {
    const jobId = readJobId(payload)
    const held = requirePrintJobReady(access, jobId)
    // Comes before the window is opened, so the event tells of a request and stands even if the
    // opening fails.
    appendCliE2eEvent('print.open-preview.requested', { jobId })
    requestEmbeddedCliKeepAlive()
    await openPrintPreviewForActor(held)
    return { jobId, desktopActionTriggered: true }
  })
}

export function printPreparedJobCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, async (access) => {
    const jobId = getPrintJobId(payload)
    const { silent, deviceName } = readPrinterChoice(payload)
    const held = requirePrintJobReady(access, jobId)
    // A choice left out is written as null, which keeps it apart from an explicit false.
    appendCliE2eEvent('print.print.requested', {
      jobId,
      silent: silent ?? null,
      deviceName: deviceName ?? null,
    })
    // A dry run ends only here, so it still refuses a job that isn't ready and still leaves its
    // event, but nothing reaches the printer.
    if (shouldDryRunCliE2eDesktopActions()) return { success: true }
    const result = await printJobToSystem(held, { silent, deviceName })
    // The printer reports failure in its result instead of throwing. Without this step the command
    // would succeed although nothing was printed.
    if (!result.success) throw refusal('CONFLICT', result.error || '系统打印失败', { jobId })
    return result
  })
}

export function exportPreparedJobPdfCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, (access) => {
    const outputPath = readOutputPath(payload)
    return exportPreparedJobPdfForActor(requirePrintJobReady(access, getPrintJobId(payload)), outputPath)
  })
}

export function exportPreparedJobHtmlCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, (access) => {
    // No path is fine here, as the HTML export suggests one itself. The PDF export refuses to go
    // without.
    const outputPath = readOutputPath(payload)
    return exportPreparedJobHtmlForActor(requirePrintJobReady(access, getPrintJobId(payload)), outputPath)
  })
}

export function disposePrintJobCommand(context: CommandContext, payload?: unknown) {
  return withPrintAccess(context, (access) => {
    const jobId = readJobId(payload)
    // The id comes back also where no such job was found, so disposing twice succeeds twice.
    disposePrintJobForActor(access, jobId)
    return { jobId }
  })
}

function withPrintAccess<Data>(
  context: CommandContext,
  handler: (access: PrintAccess) => Data | Promise<Data>,
): Promise<CommandResult<Data>> {
  // The check of the actor and the handler both run inside the callback, so whatever they throw,
  // or reject with, passes through withCommandResult. The actor returned by the check isn't
  // needed; the call is there to throw.
  return withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return handler(getCommandAccess(context))
  })
}
