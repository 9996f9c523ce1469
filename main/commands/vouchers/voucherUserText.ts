import { MojibakeTextError, normalizeUserTextOrThrow } from '../../../shared/mojibake.ts'
import { invalid } from '../../runtime/commandError.ts'

/** The trimmed text, repaired when it came in the wrong character set; refuses one that stays garbled. */
export function normalizeVoucherUserText(text: string, field: string, label: string): string {
  const trimmed = text.trim()
  if (!trimmed) return ''
  try {
    return normalizeUserTextOrThrow(trimmed, { field, label })
  } catch (error) {
    if (!(error instanceof MojibakeTextError)) throw error
    throw invalid(error.message, error.details)
  }
}

/** Anything but a text counts as absent. */
export function normalizeOptionalVoucherUserText(
  value: unknown,
  field: string,
  label: string,
): string | undefined {
  return typeof value === 'string' ? normalizeVoucherUserText(value, field, label) || undefined : undefined
}
