export type CommandErrorCode =
  | 'VALIDATION_ERROR'
  | 'RISK_CONFIRMATION_REQUIRED'
  | 'INVALID_ARGUMENT'
  | 'UNAUTHORIZED'
  | 'FORBIDDEN'
  | 'NOT_FOUND'
  | 'CONFLICT'
  | 'FILE_OPERATION_FAILED'
  | 'NOT_IMPLEMENTED'

export type ErrorDetails = Record<string, unknown>

/**
 * A refusal with a code of its own, by which scripts can tell it from others. One that nobody needs to tell apart is a
 * plain error whose Chinese message says what is wrong; scripts see it as `INTERNAL_ERROR`, as they see a bug.
 */
export class CommandError extends Error {
  override readonly name = 'CommandError'
  readonly code: CommandErrorCode
  readonly details: ErrorDetails | null
  readonly exitCode: number

  constructor(code: CommandErrorCode, message: string, details: ErrorDetails | null = null, exitCode = 10) {
    super(message)
    this.code = code
    this.details = details
    this.exitCode = exitCode
  }
}

/** What each kind of refusal means to a script that runs commands. */
const EXIT_CODES: Record<CommandErrorCode, number> = {
  VALIDATION_ERROR: 2,
  RISK_CONFIRMATION_REQUIRED: 2,
  INVALID_ARGUMENT: 2,
  NOT_IMPLEMENTED: 2,
  UNAUTHORIZED: 3,
  FORBIDDEN: 4,
  NOT_FOUND: 5,
  CONFLICT: 6,
  FILE_OPERATION_FAILED: 10,
}

export function refusal(
  code: CommandErrorCode,
  message: string,
  details: ErrorDetails | null = null,
): CommandError {
  return new CommandError(code, message, details, EXIT_CODES[code])
}

/** The refusal of what was typed or handed in. */
export function invalid(message: string, details: ErrorDetails | null = null): CommandError {
  return refusal('VALIDATION_ERROR', message, details)
}
