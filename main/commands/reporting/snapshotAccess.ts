/*
 * Holds what the report commands share: loading snapshots under an access check, and logging an
 * action on a single one.
 */
import type {
  ReportSnapshotDetail,
  ReportSnapshotSummary,
} from '../../../shared/contracts/requests/report.ts'
import { getReportSnapshotDetail } from '../../services/reporting/reportSnapshotCatalog.ts'
import { requireCommandLedgerAccess } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import type { CommandContext } from '../framework/types.ts'

/** The snapshots in the order in which they were asked for, if the user may open the ledger of each. */
export function loadGrantedSnapshots(
  { db, actor }: CommandContext,
  snapshotIds: readonly number[],
  ledgerId: number | undefined,
): ReportSnapshotDetail[] {
  // A snapshot that does not exist, or lies in another ledger than a named one, throws here and
  // fails the whole request. Repeated ids give repeated details, so the result has the length of
  // the input.
  const details = snapshotIds.map((snapshotId) => getReportSnapshotDetail(db, snapshotId, ledgerId))
  // Checks the ledger stored with each snapshot, so leaving `ledgerId` out of the payload does not
  // get around it.
  for (const { ledger_id } of details) requireCommandLedgerAccess(db, actor, ledger_id)
  return details
}

/**
 * Needs no more than a summary, which lets the delete command log a snapshot whose content was not
 * loaded.
 */
export function logSnapshotAction(
  context: CommandContext,
  action: string,
  snapshot: ReportSnapshotSummary,
  details: object = {},
): void {
  // Extra details are spread last and stand beside the three standard ones: an export adds
  // `exportPath` and `format`. A key of the same name would replace the standard value.
  appendActorOperationLog(context, {
    ledgerId: snapshot.ledger_id,
    module: 'reporting',
    action,
    targetType: 'report_snapshot',
    targetId: snapshot.id,
    details: {
      reportType: snapshot.report_type,
      period: snapshot.period,
      reportName: snapshot.report_name,
      ...details,
    },
  })
}
