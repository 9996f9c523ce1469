/*
 * Lists, shows, generates and deletes the stored report snapshots of a ledger. Each command
 * requires an actor, reads its fields and has access to the ledger checked before it returns or
 * changes anything. Listing, generating and deleting check the ledger named in the payload, while
 * the detail command relies on `loadGrantedSnapshots`, which checks the ledger of the snapshot
 * itself. The two commands that change data also append to the operation log.
 */
import type {
  ReportSnapshotDetail,
  ReportSnapshotSummary,
} from '../../../shared/contracts/requests/report.ts'
import { refusal } from '../../runtime/commandError.ts'
import {
  deleteReportSnapshot,
  getReportSnapshotSummary,
  listReportSnapshots,
} from '../../services/reporting/reportSnapshotCatalog.ts'
import { generateReportSnapshot } from '../../services/reporting/reportSnapshotGeneration.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandActor, requireCommandLedgerAccess } from '../framework/authz.ts'
import { readLedgerId } from '../framework/payloadFields.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import {
  asReportFields,
  readGenerationParams,
  readListFilters,
  readOptionalLedgerId,
  readSnapshotId,
} from './reportPayloads.ts'
import { loadGrantedSnapshots, logSnapshotAction } from './snapshotAccess.ts'

// Whoever may open a ledger may work with its statements: no permission is asked for.

export const listReportsCommand: Command<ReportSnapshotSummary[]> = (context, payload) =>
  withCommandResult(context, () => {
    const actor = requireCommandActor(context.actor)
    const fields = asReportFields(payload)
    const ledgerId = readLedgerId(fields)
    // The filters are read after this check, so a user without access is denied even if they are
    // malformed.
    requireCommandLedgerAccess(context.db, actor, ledgerId)
    // The spread cannot replace the checked ledger, because `readListFilters` returns nothing but
    // report types and periods.
    return listReportSnapshots(context.db, { ledgerId, ...readListFilters(fields) })
  })

export const getReportDetailCommand: Command<ReportSnapshotDetail> = (context, payload) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    const fields = asReportFields(payload)
    return loadGrantedSnapshots(context, [readSnapshotId(fields)], readOptionalLedgerId(fields))[0]!
  })

export const generateReportCommand: Command<{ snapshot: ReportSnapshotDetail }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const actor = requireCommandActor(context.actor)
    const params = readGenerationParams(asReportFields(payload))
    requireCommandLedgerAccess(context.db, actor, params.ledgerId)
    // The author is taken from the actor. `readGenerationParams` does not pass on a `generatedBy`
    // from the payload, so nobody can generate in another user's name.
    const snapshot = generateReportSnapshot(context.db, { ...params, generatedBy: actor.id })
    // Has to follow the generation, since the entry needs the id of the new snapshot.
    logSnapshotAction(context, 'generate_snapshot', snapshot)
    return { snapshot }
  })

export const deleteReportCommand: Command<{ snapshotId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { db } = context
    const actor = requireCommandActor(context.actor)
    const fields = asReportFields(payload)
    // Both are required here, whereas the detail command can do without a ledger. The snapshot id
    // is read first, so it is the one reported when both are missing.
    const [snapshotId, ledgerId] = [readSnapshotId(fields), readLedgerId(fields)]
    requireCommandLedgerAccess(db, actor, ledgerId)
    // Read before the deletion, because the log entry needs the type, period and name of a row
    // that is then gone. The summary is enough and can be had even when the content is damaged.
    const snapshot = getReportSnapshotSummary(db, snapshotId, ledgerId)
    // A false result means that no row was deleted, and the command then ends before the log
    // entry.
    if (!deleteReportSnapshot(db, snapshotId, ledgerId)) throw refusal('NOT_FOUND', '报表快照不存在或已删除')
    logSnapshotAction(context, 'delete_snapshot', snapshot)
    return { snapshotId }
  })
