/*
 * Answers the windows' report requests by running the reporting commands and shaping their results
 * into replies. Listing, detail, deletion and generation go straight to a command, while the two
 * exports take several steps: read the snapshots, settle the destination from the request or a
 * dialog, then run the export command. A failure or a cancel at one step ends the request there,
 * so nothing is written before the destination is known. The start folder of the dialogs comes
 * from the database, which links one export to the next.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import type { ReportExportFormat, ReportSnapshotDetail } from '../../shared/contracts/requests/report.ts'
import { type Fields, fieldsOf } from '../../shared/isRecord.ts'
import { exportReportCommand, exportReportsBatchCommand } from '../commands/reporting/reportExportCommands.ts'
import {
  deleteReportCommand,
  generateReportCommand,
  getReportDetailCommand,
  listReportsCommand,
} from '../commands/reporting/reportingCommands.ts'
import { NO_SNAPSHOT_CHOSEN } from '../commands/reporting/reportPayloads.ts'
import {
  buildReportExportDefaultPath,
  getPreferredReportExportBatchDir,
  getReportExportFilters,
  listReplacedFileNames,
  toReportExportFormat,
} from '../services/reporting/exports/reportExportPaths.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, isCommandSuccess, toLegacyFailure, toLegacySuccess, toThrownFailure } from './replies.ts'
import { registerTaxTemplateHandlers } from './taxTemplateHandlers.ts'
import { handleInvoke, handleRead, handleWrite, lengthOf, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

/**
 * Also the fallback of both exports, because they read the details before anything else.
 */
const DETAIL_FAILED = '获取报表详情失败'
/**
 * The index of 替换 among the buttons in `askForBatchFolder`; the two must change together.
 */
const REPLACE_BUTTON = 1

export function registerReportingHandlers(services: IpcServices): void {
  // The log is told how many types and periods were asked for, not which.
  handleRead(services, 'report:list', listReportsCommand, {
    fallback: '获取报表列表失败',
    telemetry: facts(({ ledgerId, reportTypes, periods }) => ({
      ledgerId,
      reportTypeCount: lengthOf(reportTypes),
      periodCount: lengthOf(periods),
    })),
  })
  // A `ledgerId` left out is logged as null instead of undefined.
  handleRead(services, 'report:detail', getReportDetailCommand, {
    fallback: DETAIL_FAILED,
    telemetry: facts(({ snapshotId, ledgerId = null }) => ({ snapshotId, ledgerId })),
  })
  // `exportReport` is async, so whatever it throws, even before its first await, arrives in the
  // `catch` and becomes a failure reply instead of a rejected call.
  handleInvoke(
    services,
    'report:export',
    (event, request) =>
      exportReport(services, event, fieldsOf(request)).catch((thrown) =>
        toThrownFailure(thrown, '导出报表失败'),
      ),
    facts(({ ledgerId = null, snapshotId, format }) => ({ ledgerId, snapshotId, format })),
  )
  handleInvoke(
    services,
    'report:batchExport',
    (event, request) =>
      exportReports(services, event, fieldsOf(request)).catch((thrown) =>
        toThrownFailure(thrown, '批量导出报表失败'),
      ),
    facts(({ ledgerId = null, snapshotIds, format }) => ({
      ledgerId,
      snapshotCount: lengthOf(snapshotIds),
      format,
    })),
  )
  registerTaxTemplateHandlers(services)
  // The empty object means that the reply carries no fields beside `success`.
  handleWrite(services, 'report:delete', deleteReportCommand, {
    reply: () => ({}),
    telemetry: ['ledgerId', 'snapshotId'],
  })
  // `includeUnpostedVouchers` is logged as true for exactly `true`; a missing value or a 1 is
  // logged as false.
  handleWrite(services, 'report:generate', generateReportCommand, {
    reply: ({ snapshot }) => ({ snapshot }),
    telemetry: facts(
      ({ ledgerId, reportType, month = null, startPeriod = null, endPeriod = null, ...rest }) => ({
        ledgerId,
        reportType,
        month,
        startPeriod,
        endPeriod,
        includeUnpostedVouchers: rest.includeUnpostedVouchers === true,
      }),
    ),
  })
}

// Nobody is asked for a place for what can't be exported. The command's context is made after the dialog: the session
// may have ended while that was open.

async function exportReport(
  services: IpcServices,
  event: RequestEvent,
  request: Fields,
): Promise<ReplyTo<'report:export'>> {
  // Reading the snapshot does two jobs: it refuses one that is missing or belongs to another
  // ledger, and it supplies the data from which the proposed file name is built.
  const detail = await getReportDetailCommand(createCommandContextFromEvent(services, event), request)
  if (!isCommandSuccess(detail)) return toLegacyFailure(detail, DETAIL_FAILED)
  const format = toReportExportFormat(request.format)
  // An empty path counts as none because of `||`, and leads to the dialog as well.
  const filePath =
    request.filePath ||
    (await services.dialogs.saveFile(event.window, {
      defaultPath: buildReportExportDefaultPath(getStartFolder(services), detail.data, format),
      filters: getReportExportFilters(format),
    }))
  if (!filePath) return CANCELLED
  const context = createCommandContextFromEvent(services, event)
  // `filePath` comes after the spread so that the chosen path replaces an empty one in the
  // request.
  return toLegacySuccess(await exportReportCommand(context, { ...request, filePath }))
}

/**
 * Works like `exportReport`, but for a list: one unreadable snapshot refuses the whole batch, and
 * one folder takes all the files.
 */
async function exportReports(
  services: IpcServices,
  event: RequestEvent,
  request: Fields,
): Promise<ReplyTo<'report:batchExport'>> {
  const { snapshotIds, ledgerId } = request
  // Checked by hand because the loop below would pass over an empty list without an error and go
  // on to ask for a folder.
  if (!Array.isArray(snapshotIds) || snapshotIds.length === 0) {
    return { success: false, error: NO_SNAPSHOT_CHOSEN, errorCode: 'VALIDATION_ERROR', errorDetails: null }
  }
  const asker = createCommandContextFromEvent(services, event)
  const details: ReportSnapshotDetail[] = []
  // Read one after another in the order of the request, repeats included. The details must match
  // the later export entry for entry: ids [1, 1, 1] yield three files with numbered names, and the
  // search for existing files has to arrive at the same names. With [1, 9] and no snapshot 9, the
  // second turn returns the failure.
  for (const snapshotId of snapshotIds) {
    const detail = await getReportDetailCommand(asker, { snapshotId, ledgerId })
    if (!isCommandSuccess(detail)) return toLegacyFailure(detail, DETAIL_FAILED)
    details.push(detail.data)
  }
  // A folder named in the request is taken as agreed: neither the dialog nor the question about
  // replacing files appears.
  const directoryPath =
    request.directoryPath ||
    (await askForBatchFolder(services, event, details, toReportExportFormat(request.format)))
  if (!directoryPath) return CANCELLED
  const context = createCommandContextFromEvent(services, event)
  return toLegacySuccess(await exportReportsBatchCommand(context, { ...request, directoryPath }))
}

/** The dialog opens where the last batch went, and the files there may be another client's under the same names. */
async function askForBatchFolder(
  services: IpcServices,
  { window }: RequestEvent,
  details: readonly ReportSnapshotDetail[],
  format: ReportExportFormat,
): Promise<string | null> {
  const { dialogs } = services
  const folder = await dialogs.chooseFolder(window, {
    defaultPath: getStartFolder(services),
    canCreateFolder: true,
  })
  if (!folder) return null
  // Names are worked out for the chosen folder, so this can't be done before the dialog has
  // answered. Details and format must be those of the export, or the user would be asked about the
  // wrong files.
  const names = listReplacedFileNames(folder, details, format)
  if (names.length === 0) return folder
  // Default and cancel are both button 0, so that pressing Enter or dismissing the question keeps
  // the files.
  const answer = await dialogs.showMessage(window, {
    type: 'warning',
    title: '替换现有文件？',
    message: [`“${folder}”中已存在以下文件。替换后，原来的内容将无法找回。`, '', ...names].join('\n'),
    buttons: ['取消', '替换'],
    defaultId: 0,
    cancelId: 0,
  })
  // Answer 1 returns the folder. With 0 the result is null, which the caller treats just like a
  // closed folder dialog: the request ends as cancelled.
  return answer === REPLACE_BUTTON ? folder : null
}

/**
 * Shared by the save dialog and the folder dialog. The database is fetched at the time of the
 * call, so the folder is the one remembered in the books open at that moment.
 */
function getStartFolder({ getDatabase, runtime }: IpcServices): string {
  return getPreferredReportExportBatchDir(getDatabase(), runtime.documentsPath)
}

/** What the runtime log is told of a request. */
function facts(pick: (fields: Fields) => Fields): (request: unknown) => Fields {
  // `fieldsOf` comes first since a request is of unknown type and the `pick` functions destructure
  // it.
  return (request) => pick(fieldsOf(request))
}
