import { invalid } from '../../main/runtime/commandError.ts'
import { isRecord } from '../../shared/isRecord.ts'
import type { CliFlags } from '../parse.ts'
import type { PayloadWarning } from './payloadDecoding.ts'
import type { CliPayloadInput } from './payloadSources.ts'

export interface CliPayloadResolution {
  /** Undefined when there was neither a source nor a flag. */
  payload: unknown
  warnings: PayloadWarning[]
}

/** The payload of a command: the first source that was given, with the flags laid over it. */
export async function resolveCliPayloadWithWarnings(input: CliPayloadInput): Promise<CliPayloadResolution> {
  const { payload, warnings } = hasSource(input)
    ? // Most commands come without one: the character tables load only for those that have something to decode.
      (await import('./payloadSources.ts')).readPayloadSource(input)
    : { payload: undefined, warnings: [] }
  return { payload: mergeExplicitFlags(payload, input.flags), warnings }
}

function hasSource(input: CliPayloadInput): boolean {
  return Boolean(
    input.payloadFile ||
      input.payloadStdinBuffer ||
      input.payloadStdinJson !== undefined ||
      input.payloadJson,
  )
}

function mergeExplicitFlags(payload: unknown, flags: CliFlags): unknown {
  if (flags.size === 0) return payload
  const values = Object.fromEntries([...flags].map(([name, value]) => [name, normalizeLooseValue(value)]))
  if (payload === undefined) return values
  if (isRecord(payload)) return { ...payload, ...values }
  throw invalid('payload 文件、stdin 或 JSON 的根节点不是对象，不能再叠加命令行参数', {
    payloadType: Array.isArray(payload) ? 'array' : typeof payload,
  })
}

/** Numbers stay texts: only the command knows which of its fields are numbers. */
function normalizeLooseValue(value: string | true): string | boolean {
  if (value === true) return true
  const word = value.trim()
  return word === 'true' || (word === 'false' ? false : value)
}
