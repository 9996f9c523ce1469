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

/** A refusal that tells the user what is wrong. Anything else that is thrown is a bug or a broken machine. */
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
