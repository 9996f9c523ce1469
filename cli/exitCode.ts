import type { CommandResult } from '../main/commands/framework/types.ts'

/** Every failure without an exit code of its own ends with this one. */
export const FAILURE = 10

const EXIT_CODES: ReadonlyMap<string, number> = new Map([
  ['VALIDATION_ERROR', 2],
  ['RISK_CONFIRMATION_REQUIRED', 2],
  ['NOT_IMPLEMENTED', 2],
  ['UNAUTHORIZED', 3],
  ['AUTH_FAILED', 3],
  ['FORBIDDEN', 4],
  ['LEDGER_ACCESS_DENIED', 4],
  ['NOT_FOUND', 5],
  ['CONFLICT', 6],
])

/** Tells scripts the kind of a failure, by its code alone. */
export function getExitCodeForResult({ status, error }: CommandResult): number {
  if (status === 'success') return 0
  return EXIT_CODES.get(error?.code ?? '') ?? FAILURE
}
