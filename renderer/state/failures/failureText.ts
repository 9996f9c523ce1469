import { isRecord } from '../../../shared/isRecord.ts'
import { readableError } from './readableError.ts'

/** What a failed request, or a reply that refuses it, says for itself; else the given text. */
export function failureText(failure: unknown, fallback: string): string {
  const text = failure instanceof Error ? failure.message : isRecord(failure) && failure.error
  const message = typeof text === 'string' && text ? readableError(text) : fallback
  const reason = findReason(failure)
  return typeof reason === 'string' && reason ? `${message}。原因：${readableError(reason)}` : message
}

/** Every failed file operation has the same message, and its cause beside it. */
function findReason(failure: unknown): unknown {
  if (!isRecord(failure)) return undefined
  const { errorCode, errorDetails, reason } = failure
  return errorCode === 'FILE_OPERATION_FAILED' && isRecord(errorDetails) ? errorDetails.reason : reason
}
