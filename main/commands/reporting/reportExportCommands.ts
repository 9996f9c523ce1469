/*
 * Writes stored report snapshots to disk, either one to a named or default path or several into
 * one folder. Both commands take the same path: check the actor, read the payload, load the
 * snapshots with their access check, write the files, remember the folder and append a log entry.
 * The payload readers and the access check are shared with the other report commands, and
 * `withCommandResult` turns what is thrown into an error result.
 */
import type { ReportExportFormat, ReportSnapshotDetail } from '../../../shared/contracts/requests/report.ts'
import {
  exportReportSnapshotsBatch,
  exportReportSnapshotToFile,
} from '../../services/reporting/exports/reportExport.ts'
import {
  buildReportExportDefaultPath,
  getPreferredReportExportDir,
  rememberReportExportBatchDir,
  rememberReportExportDir,
} from '../../services/reporting/exports/reportExportPaths.ts'
import { requireCommandActor } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  asReportFields,
  readOptionalLedgerId,
  readOptionalPath,
  readReportOutput,
  readSnapshotId,
  readSnapshotIds,
} from './reportPayloads.ts'
import { loadGrantedSnapshots, logSnapshotAction } from './snapshotAccess.ts'

// The files come first: an export that fails is neither remembered nor logged.

export const exportReportCommand: Command<{ filePath: string }> = (context, payload) =>
  withCommandResult(context, async () => {
    // Comes before the payload is read, so a caller without an actor gets UNAUTHORIZED even when
    // the payload is wrong as well.
    requireCommandActor(context.actor)
    const fields = asReportFields(payload)
    // The assertion holds because one id in gives one detail out, or an exception.
    const detail = loadGrantedSnapshots(context, [readSnapshotId(fields)], readOptionalLedgerId(fields))[0]!
    const output = readReportOutput(fields)
    // An empty path has already become undefined in the reader, so it leads to the default path
    // too. A path of blanks counts as given.
    const target =
      readOptionalPath(fields, 'filePath') ?? resolveReportExportPath(context, detail, output.format)

    const filePath = await exportReportSnapshotToFile(context.runtime, detail, target, output)
    rememberReportExportDir(context.db, filePath)
    logSnapshotAction(context, 'export_snapshot', detail, { exportPath: filePath, format: output.format })
    return { filePath }
  })

export const exportReportsBatchCommand: Command<{ directoryPath: string; filePaths: string[] }> = (
  context,
  payload,
) =>
  withCommandResult(context, async () => {
    requireCommandActor(context.actor)
    const fields = asReportFields(payload)
    const snapshotIds = readSnapshotIds(fields)
    const details = loadGrantedSnapshots(context, snapshotIds, readOptionalLedgerId(fields))
    const output = readReportOutput(fields)
    // Unlike the single export, a batch has no default folder: a missing or empty one ends the
    // command before anything is written.
    const directoryPath = readOptionalPath(fields, 'directoryPath')
    if (!directoryPath) throw new Error('缺少导出目录 directoryPath')

    const filePaths = await exportReportSnapshotsBatch(context.runtime, details, directoryPath, output)
    rememberReportExportBatchDir(context.db, directoryPath)
    // One entry covers the whole batch and is filed under the ledger of the first snapshot asked
    // for. For the ids 2, 1, 1 that is the ledger of snapshot 2, with target `2,1,1` and a count
    // of 3. `details[0]` exists because `readSnapshotIds` refuses an empty list.
    appendActorOperationLog(context, {
      ledgerId: details[0]!.ledger_id,
      module: 'reporting',
      action: 'export_snapshot_batch',
      targetType: 'report_snapshot_batch',
      targetId: snapshotIds.join(','),
      details: { reportCount: details.length, format: output.format, directoryPath },
    })
    return { directoryPath, filePaths }
  })

function resolveReportExportPath(
  { db, runtime }: CommandContext,
  detail: ReportSnapshotDetail,
  format: ReportExportFormat,
): string {
  // The documents folder is handed over as the fallback for when no earlier export has left a
  // folder to prefer.
  return buildReportExportDefaultPath(getPreferredReportExportDir(db, runtime.documentsPath), detail, format)
}
