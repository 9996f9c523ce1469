import type { LegacyIpcResult } from '../../shared/contracts/reply.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import type { CommandResult } from '../commands/framework/types.ts'
import { explainError } from '../runtime/explainError.ts'

type SuccessfulResult<Data> = { status: 'success'; data: NonNullable<Data>; error: null }

/** The user has closed the dialog without a choice. */
export const CANCELLED = { success: false, cancelled: true } as const

/** A command that answers nothing has not done what the window asked for. */
export function isCommandSuccess<Data>(result: CommandResult<Data>): result is SuccessfulResult<Data> {
  return result.status === 'success' && result.data != null
}

/** For reading requests: the data, or an error that the page's call fails with. */
export function dataOrThrow<Data>(result: CommandResult<Data>, fallback: string): NonNullable<Data> {
  if (isCommandSuccess(result)) return result.data
  throw new Error(result.error?.message || fallback)
}

/** For writing requests: `success` beside the promised part of the data, or what went wrong. */
export function toLegacySuccess<Data, Promised = Data>(
  result: CommandResult<Data>,
  mapData?: (data: NonNullable<Data>) => Promised,
): LegacyIpcResult<Promised> {
  if (!isCommandSuccess(result)) return toLegacyFailure(result, '未知错误')
  const fields: unknown = mapData ? mapData(result.data) : result.data
  return { success: true, ...fieldsOf(fields) } as LegacyIpcResult<Promised>
}

export function toLegacyFailure({ error }: CommandResult, fallback: string): LegacyIpcResult<never> {
  return {
    success: false,
    error: error?.message ?? fallback,
    errorCode: error?.code ?? 'INTERNAL_ERROR',
    errorDetails: error?.details ?? null,
  }
}

/** For requests whose refusal carries its message alone. */
export function toErrorReply(result: CommandResult, fallback: string): { success: false; error: string } {
  return { success: false, error: result.error?.message || fallback }
}

/** For what is thrown around a command, by a dialog or an ended session, where the reply carries a code. */
export function toThrownFailure(thrown: unknown, fallback: string) {
  const error = explainError(thrown, fallback) || fallback
  return { success: false, error, errorCode: 'INTERNAL_ERROR', errorDetails: null } as const
}

/** For what is thrown around a command where the reply carries the message alone. */
export async function replyWithFailure<Promised>(
  fallback: string,
  operation: () => Promise<LegacyIpcResult<Promised>>,
): Promise<LegacyIpcResult<Promised>> {
  try {
    return await operation()
  } catch (thrown) {
    return { success: false, error: toThrownFailure(thrown, fallback).error }
  }
}
