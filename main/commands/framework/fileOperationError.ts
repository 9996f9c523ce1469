import { CommandError, type ErrorDetails } from '../../runtime/commandError.ts'
import { explainError } from '../../runtime/explainError.ts'
import type { FileOperationJournal } from '../../services/operations/fileOperationJournal.ts'
import { classifyFileOperationError } from '../../services/operations/fileOperationRecord.ts'

/**
 * What a command reports when its file operation failed: always with the operation's id and with where the
 * journal has left it, so that the user can find out what became of the files.
 */
export function fileOperationCommandError(
  thrown: unknown,
  operationId: string,
  journal: Pick<FileOperationJournal, 'getRecoveryRecord'>,
): CommandError {
  const refusal = thrown instanceof CommandError ? thrown : undefined
  const record = journal.getRecoveryRecord(operationId)
  return new CommandError(
    refusal?.code ?? 'FILE_OPERATION_FAILED',
    refusal?.message ?? '文件操作未完成，请按操作 ID 查询处理状态',
    {
      operationId,
      state: record?.state ?? 'planned',
      errorCode: record?.errorCode ?? classifyFileOperationError(thrown),
      compensation: record?.compensation ?? 'not_needed',
      // The journal keeps no message, so this is the only place where the user learns the cause.
      ...(refusal ? describeMissingPackage(refusal) : { reason: explainError(thrown) }),
    },
    refusal?.exitCode,
  )
}

/** The one risk that a file operation asks about: a record whose package is gone. */
function describeMissingPackage({ code, details }: CommandError): ErrorDetails {
  if (code !== 'RISK_CONFIRMATION_REQUIRED') return {}
  return { missingPhysicalPackage: true, packagePath: details?.packagePath }
}
