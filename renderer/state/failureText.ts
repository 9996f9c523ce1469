import { isRecord } from '../../shared/isRecord.ts'
import { readableError } from './readableError.ts'

/** What a failed request, or a reply that refuses it, says for itself; else the given text. */
export function failureText(failure: unknown, fallback: string): string {
  const text = failure instanceof Error ? failure.message : isRecord(failure) && failure.error
  return typeof text === 'string' && text ? readableError(text) : fallback
}
