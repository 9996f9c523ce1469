/*
 * Turns a typed line into either a built-in call or a command with its payload decoded, without
 * running anything.
 */
import { invalid } from '../../main/runtime/commandError.ts'
import { normalizeCliCommandTokens } from '../commandAliases.ts'
import { parseCliArgs } from '../parse.ts'
import { resolveCliPayloadWithWarnings } from '../payload/payload.ts'
import type { PayloadWarning } from '../payload/payloadDecoding.ts'
import { type BuiltinCall, findBuiltinCall } from './shellBuiltins.ts'
import { tokenizeInteractiveLine } from './tokenize.ts'

export interface TypedCommand {
  domain: string
  action: string
  payload: unknown
  payloadWarnings: PayloadWarning[]
  /** A token that was typed counts for this line alone. */
  token?: string
}

export type ResolvedLine = ({ kind: 'builtin' } & BuiltinCall) | ({ kind: 'command' } & TypedCommand)

/** What a line asks for. A built-in wins over a command's alias. */
export async function resolveInteractiveCommand(line: string): Promise<ResolvedLine> {
  const tokens = tokenizeInteractiveLine(line)
  // A line that is not blank can still hold no words: `""` gets here, since empty words are
  // dropped.
  if (tokens.length === 0) throw invalid('请输入命令')
  const builtin = findBuiltinCall(tokens)
  if (builtin) return { kind: 'builtin', ...builtin }

  const { domain, action, token, ...args } = parseCliArgs(normalizeCliCommandTokens(tokens))
  // The shell reads its own lines from the input, so a payload read from there would compete with
  // the lines that follow.
  if (args.payloadStdin)
    throw invalid('交互式命令不支持 --payload-stdin，请使用 --payload-file，或在批处理 CLI 中通过管道输入')
  const { payload, warnings } = await resolveCliPayloadWithWarnings(args)
  return { kind: 'command', domain, action, payload, payloadWarnings: warnings, token }
}
