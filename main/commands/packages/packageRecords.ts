import type { PackageRow, PackageVerdict } from '../../../shared/contracts/packages.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { refusal } from '../../runtime/commandError.ts'
import { formatLocalDateTime } from '../../runtime/localTime.ts'
import { findLedger } from '../../services/ledgers/ledgerCatalog.ts'
import type { PackageCatalog } from '../../services/packages/packageCatalog.ts'
import {
  requireCommandLedgerAccess,
  requireCommandPermission,
  requireLedgerSettings,
} from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import type { CommandContext } from '../framework/types.ts'
import { readOptionalId, readPackagedLedgerId } from './packagePayloads.ts'

/** What tells the records of backups from those of archives. */
export interface PackageKind<Row extends PackageRow> {
  catalog: PackageCatalog<Row>
  /** The field of a payload that names a record. */
  idField: 'backupId' | 'exportId'
  label: '备份' | '归档'
  /** The operation log files this kind of package under this module. */
  module: 'backup' | 'archive'
  targetType: string
}

/** The ledger that is to be packed, for a user who may do that. */
export function loadLedgerToPack(context: CommandContext, sentId: unknown): LedgerRow {
  requireCommandPermission(context.actor, 'ledger_settings')
  const ledgerId = readPackagedLedgerId(sentId)
  requireCommandLedgerAccess(context.db, context.actor, ledgerId)
  const ledger = findLedger(context.db, ledgerId)
  if (!ledger) throw refusal('NOT_FOUND', '账套不存在', { ledgerId })
  return ledger
}

/** For work on a ledger's package, or on one that belongs to no ledger of these books. */
export function requirePackageRights(context: CommandContext, ledgerId: number | null): void {
  if (ledgerId === null) requireCommandPermission(context.actor, 'ledger_settings')
  else requireLedgerSettings(context, ledgerId)
}

export function listPackages<Row extends PackageRow>(
  context: CommandContext,
  { catalog }: PackageKind<Row>,
  payload: unknown,
): Row[] {
  const { id: userId, isAdmin } = requireCommandPermission(context.actor, 'ledger_settings')
  const ledgerId = readOptionalId(fieldsOf(payload).ledgerId)
  requirePackageRights(context, ledgerId ?? null)
  return catalog.list(context.db, { ledgerId, userId, isAdmin })
}

export function findPackage<Row extends PackageRow>(
  { db }: CommandContext,
  { catalog, idField }: PackageKind<Row>,
  payload: unknown,
): Row | undefined {
  const id = readOptionalId(fieldsOf(payload)[idField])
  return id === undefined ? undefined : catalog.getById(db, id)
}

/** The record that the payload names, for a user who may work on its ledger. */
export function loadPackage<Row extends PackageRow>(
  context: CommandContext,
  kind: PackageKind<Row>,
  payload: unknown,
  missingMessage: string,
): Row {
  requireCommandPermission(context.actor, 'ledger_settings')
  const row = findPackage(context, kind, payload)
  if (!row) throw refusal('NOT_FOUND', missingMessage, { [kind.idField]: fieldsOf(payload)[kind.idField] })
  requireCommandLedgerAccess(context.db, context.actor, row.ledger_id)
  return row
}

/** Marks the record and logs the findings. A package that is not valid is an answer, and no failure. */
export function recordValidation<Row extends PackageRow>(
  context: CommandContext,
  { catalog, module, targetType }: PackageKind<Row>,
  { id, ledger_id: ledgerId }: Row,
  { verdict: { valid, actualChecksum, error }, details }: { verdict: PackageVerdict; details: object },
): PackageVerdict {
  auditedTransaction(context.db, () => {
    catalog.updateValidation(context.db, id, { valid, validatedAt: formatLocalDateTime(context.now) })
    appendActorOperationLog(context, {
      ledgerId,
      module,
      action: 'validate',
      targetType,
      targetId: id,
      details,
    })
  })
  return { valid, actualChecksum, ...(!valid && { error }) }
}
