import { dirname } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { PackageDeletion, PackageRow } from '../../../shared/contracts/packages.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { invalid, refusal } from '../../runtime/commandError.ts'
import {
  fileOperationDeletionRecovery,
  prepareFileOperationDeletion,
} from '../../services/operations/fileOperationDeletion.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import type { DeletionTargets, PhysicalPackageStatus } from '../../services/packages/packageDeletion.ts'
import { assertHistoricalVersionDeletable } from '../../services/packages/versionRetention.ts'
import { runFileOperation } from '../framework/fileOperation.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { normalizeBooleanField } from '../framework/payloadNormalizers.ts'
import type { CommandContext } from '../framework/types.ts'
import { findPackage, type PackageKind, requirePackageRights } from './packageRecords.ts'

/** Where a record's package lies, and what would go with it if it is there. */
export type LocatePackage<Row> = (
  row: Row,
  databasePath: string,
) => PhysicalPackageStatus & { planDeletion(): DeletionTargets }

const NO_TARGETS: DeletionTargets = { targets: [], kept: [], isListMissing: false }

/** Deletes an older record together with its package, or the record alone when the package is gone. */
export function deletePackage<Row extends PackageRow>(
  context: CommandContext,
  kind: PackageKind<Row>,
  payload: unknown,
  locate: LocatePackage<Row>,
): PackageDeletion {
  requirePackageRights(context, null)
  const fields = fieldsOf(payload)
  const operationId = requireOperationId(fields.operationId)
  const isRecordOnly = normalizeBooleanField(fields.deleteRecordOnly, 'deleteRecordOnly')
  const databasePath = context.db.location() ?? ''
  let removal: Omit<PackageDeletion, 'operationId' | 'deletedPhysicalPackage'>

  return runFileOperation(
    context,
    {
      operationId,
      kind: `${kind.module}_delete`,
      describe(journal) {
        // Asked for a second time, the record is gone, and only the journal still knows whose it was.
        const ledgerId =
          findPackage(context, kind, fields)?.ledger_id ??
          journal.getRecoveryRecord(operationId)?.ledgerId ??
          null
        requirePackageRights(context, ledgerId)
        return { ledgerId, definedBy: [fields[kind.idField], isRecordOnly] }
      },
    },
    {
      handler: fileOperationDeletionRecovery,
      prepare(journal, lease) {
        const located = locate(loadDeletable(context, kind, fields), databasePath)
        assertRightMode(located, isRecordOnly)
        const { targets, kept, isListMissing } = isRecordOnly ? NO_TARGETS : located.planDeletion()
        const { packagePath } = located
        removal = { deletedPaths: targets, keptPaths: kept, isListMissing, packagePath }
        const parent = dirname(targets[0] ?? databasePath)
        prepareFileOperationDeletion(journal, lease, operationId, targets, parent, () => {
          // Somebody may have saved a file into the folder, which would go with it.
          if (isRecordOnly || isDeepStrictEqual(located.planDeletion().targets, targets)) return
          throw invalid('包所在的文件夹刚刚有变动，请重试')
        })
      },
      commit() {
        const { id, ledger_id: ledgerId } = loadDeletable(context, kind, fields)
        requirePackageRights(context, ledgerId)
        kind.catalog.deleteRecord(context.db, id)
        appendActorOperationLog(context, {
          ledgerId,
          module: kind.module,
          action: 'delete',
          targetType: kind.targetType,
          targetId: id,
          details: { operationId, deleteMode: isRecordOnly ? 'record_only' : 'record_and_package' },
        })
        return { operationId, deletedPhysicalPackage: removal.deletedPaths.length > 0, ...removal }
      },
    },
  )
}

function loadDeletable<Row extends PackageRow>(
  context: CommandContext,
  kind: PackageKind<Row>,
  payload: unknown,
): Row {
  const row = findPackage(context, kind, payload)
  if (!row) throw refusal('NOT_FOUND', `${kind.label}记录不存在`)
  assertHistoricalVersionDeletable(row.id, kind.catalog.listVersionIds(context.db, row), kind.label)
  return row
}

/** A package that seems gone may lie on a stick that is not plugged in: its record goes only when the user says so. */
function assertRightMode(
  { physicalExists, packagePath }: PhysicalPackageStatus,
  isRecordOnly: boolean,
): void {
  if (isRecordOnly && physicalExists) throw invalid('实体包仍存在，请执行正常删除')
  if (!isRecordOnly && !physicalExists) {
    throw refusal('RISK_CONFIRMATION_REQUIRED', '实体包已不存在，请显式传入 deleteRecordOnly=true', {
      packagePath,
    })
  }
}
