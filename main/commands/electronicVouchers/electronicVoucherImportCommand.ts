/*
 * Takes in a document from a path that the user names, has it copied into a folder of its ledger
 * and records it as a received source. Rights, path, ledger, operation id and source data are
 * checked in turn before the file operation starts. That operation has two halves: prepare puts
 * the copy in place, commit writes the rows that point to it. They share the stored path through a
 * variable, so commit relies on prepare having run in the same call.
 */
import { join } from 'node:path'
import type { ReceivedElectronicVoucher } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { isReadable } from '../../files/fileIdentity.ts'
import { invalid, refusal } from '../../runtime/commandError.ts'
import { withoutLinks } from '../../runtime/withoutLinks.ts'
import {
  buildImportedVoucherMetadata,
  type ImportedVoucherMetadata,
} from '../../services/electronicVouchers/documentIdentity.ts'
import {
  copySourceFile,
  type ElectronicVoucherImportInput,
  getElectronicVoucherRootDir,
  persistImportedElectronicVoucher,
} from '../../services/electronicVouchers/electronicVoucher.ts'
import { findLedger } from '../../services/ledgers/ledgerCatalog.ts'
import {
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from '../../services/operations/fileOperationArtifact.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from '../framework/authz.ts'
import { writeContextDiagnostic } from '../framework/contextDiagnostics.ts'
import { normalizeExplicitFilePath } from '../framework/explicitFilePath.ts'
import { runFileOperation } from '../framework/fileOperation.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { readGivenId, readSourceData } from './electronicVoucherPayloads.ts'
import { appendSourceLog } from './electronicVoucherWorkflow.ts'

/** Archives a copy of a document. After a crash it is there with all its rows, or not at all. */
export const importElectronicVoucherCommand: Command<ReceivedElectronicVoucher> = (context, payload) =>
  withCommandResult(context, () => {
    const { db, actor } = context
    const importedBy = requireCommandPermission(actor, 'voucher_entry').id
    const fields = fieldsOf(payload)
    const givenLedgerId = readGivenId(fields, 'ledgerId')
    // Comes before the lookup, so a user without a grant is refused here and does not learn from
    // NOT_FOUND which ledgers exist. Administrators pass with any id, which is why the lookup has
    // to follow.
    requireCommandLedgerAccess(db, actor, givenLedgerId)
    const sourcePath = readSourcePath(context, fields.sourcePath)
    const ledger = findLedger(db, givenLedgerId)
    if (!ledger) throw refusal('NOT_FOUND', '账套不存在', { ledgerId: givenLedgerId })

    // Named after the row's own id, because the given one may have come as text. Either way ledger
    // 1 ends up in "ledger-1".
    const storageDir = join(getElectronicVoucherRootDir(context), `ledger-${ledger.id}`)
    const target = { ledgerId: ledger.id, sourcePath, storageDir }
    // Written before the source data are read, so that an import refused for an amount such as
    // "12.5" still has its paths noted.
    writePathDiagnostic(context, '电子凭证接收路径', target)
    const operationId = requireOperationId(fields.operationId)
    const input = { ...target, importedBy, ...readSourceData(fields) }
    return archiveDocument(context, operationId, input, buildImportedVoucherMetadata(sourcePath))
  })

function readSourcePath({ db }: CommandContext, value: unknown): string {
  const sourcePath = normalizeExplicitFilePath(value)
  if (!isReadable(sourcePath)) throw refusal('NOT_FOUND', '电子凭证源文件不存在', { sourcePath })
  // Reading the books, or a lock file named after them, would drop this process's locks on that file.
  const booksPath = db.location()
  // Comparing the beginning covers the companions of the books too: with books at /d/a.db, both
  // /d/a.db-wal and /d/a.db.bak are refused. A database in memory has no location, and then there
  // is nothing to compare.
  if (booksPath && withoutLinks(sourcePath).startsWith(booksPath)) {
    throw invalid('不能将正在使用的账簿文件作为电子凭证接收')
  }
  return sourcePath
}

function archiveDocument(
  context: CommandContext,
  operationId: string,
  input: ElectronicVoucherImportInput,
  metadata: ImportedVoucherMetadata,
): ReceivedElectronicVoucher {
  const { ledgerId, sourcePath, storageDir, sourceNumber, sourceDate, amountCents } = input
  const definedBy = [ledgerId, metadata, sourceNumber, sourceDate, amountCents]
  let storedPath: string
  return runFileOperation(
    context,
    { operationId, kind: 'electronic_voucher_import', ledgerId, definedBy },
    {
      handler: fileOperationArtifactRecovery,
      prepare(journal, lease) {
        const published = prepareFileOperationArtifact(journal, lease, operationId, storageDir, (folder) =>
          copySourceFile({ sourcePath, folder }, metadata),
        )
        storedPath = join(published, metadata.originalName)
      },
      commit() {
        const { db, actor } = context
        // The rights are asked for again, since they may have changed while the file was copied. A
        // refresh replaces the actor on the context, so it is read from there at this point; one
        // kept from the start of the command could carry old rights.
        requireCommandPermission(actor, 'voucher_entry')
        requireCommandLedgerAccess(db, actor, ledgerId)
        const imported = persistImportedElectronicVoucher(db, input, storedPath, metadata)
        const { fileId, recordId, voucherType, fingerprint } = imported
        writePathDiagnostic(context, '电子凭证实际落库路径', input, { storedPath, recordId })
        appendSourceLog(context, 'import', ledgerId, recordId, { operationId, voucherType })
        return { operationId, fileId, recordId, voucherType, fingerprint }
      },
    },
  )
}

/**
 * Gives both events the same keys, so that the intended folder and the final path can be compared.
 * The first call has no outcome yet and adds nothing.
 */
function writePathDiagnostic(
  { db, runtime }: CommandContext,
  event: string,
  { ledgerId, sourcePath, storageDir }: { ledgerId: number; sourcePath: string; storageDir: string },
  outcome: object = {},
): void {
  const context = { ledgerId, sourcePath, writeTarget: storageDir, ...outcome }
  writeContextDiagnostic(runtime, { event, db, context })
}
