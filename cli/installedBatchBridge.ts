import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import type { CommandResult } from '../main/commands/framework/types.ts'
import { findDesktopEntry } from '../main/runtime/installation.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import { startApplication } from '../platform/applicationProcess.ts'
import { isRecord } from '../shared/isRecord.ts'
import { parseJson } from '../shared/parseJson.ts'
import type { CliInvocation } from './executor.ts'
import { CLI_FLAG } from './parse.ts'
import { SESSION_TOKEN_VARIABLE } from './session/handedToken.ts'

/**
 * Runs one command in a process of its own and answers its result. Waits as long as that process lives. What may be
 * secret goes there by its input and its environment: a command line can be read by others.
 */
export async function executeInstalledBatchCommand(
  { executablePath }: Pick<RuntimeContext, 'executablePath'>,
  { domain, action, payload, token }: Omit<CliInvocation, 'outputMode'>,
): Promise<CommandResult> {
  const input = isRecord(payload) && Object.keys(payload).length > 0 ? JSON.stringify(payload) : undefined
  const words = [CLI_FLAG, domain, action, ...(input === undefined ? [] : ['--payload-stdin'])]
  const { ZELKACC_PAYLOAD_STDIN_JSON: _, [SESSION_TOKEN_VARIABLE]: __, ...env } = process.env
  const child = startApplication(words, {
    entry: findDesktopEntry(executablePath),
    env: token ? { ...env, [SESSION_TOKEN_VARIABLE]: token } : env,
    stdio: ['pipe', 'pipe', 'pipe'],
  })
  // However the shell ends, no command goes on behind it.
  const stop = () => child.kill()
  process.once('exit', stop)
  const closed = once(child, 'close').finally(() => process.off('exit', stop))
  // A child that ends before it has read its payload has said why.
  child.stdin!.on('error', () => {}).end(input)
  const [[exitCode], output, errorOutput] = await Promise.all([
    closed,
    text(child.stdout!),
    text(child.stderr!),
  ])
  if (exitCode && !output && !errorOutput) throw new Error(`CLI 子命令执行失败，退出码 ${exitCode}`)
  return extractInstalledCommandResult(`${output}\n${errorOutput}`)
}

/** The last command result in a text that may hold warnings and diagnostics around it. */
export function extractInstalledCommandResult(output: string): CommandResult {
  let found: CommandResult | undefined
  let start = output.indexOf('{')
  while (start >= 0) {
    const end = findObjectEnd(output, start)
    const value = parseJson(output.slice(start, end))
    if (isCommandResult(value)) found = value
    // What lies inside a whole object is its data, whatever that looks like.
    start = output.indexOf('{', value === undefined ? start + 1 : end)
  }
  if (!found) throw new Error(`未找到 CLI JSON 输出：\n${output}`)
  return found
}

/** Where the object ends that begins here. A brace in a text, such as a ledger's name, ends nothing. */
function findObjectEnd(text: string, start: number): number {
  let depth = 0
  let isInText = false
  for (let index = start; index < text.length; index++) {
    const char = text[index]
    if (isInText && char === '\\') index++
    else if (char === '"') isInText = !isInText
    else if (isInText) continue
    else if (char === '{') depth++
    else if (char === '}' && --depth === 0) return index + 1
  }
  return start
}

function isCommandResult(value: unknown): value is CommandResult {
  return (
    isRecord(value) &&
    typeof value.status === 'string' &&
    Object.hasOwn(value, 'data') &&
    Object.hasOwn(value, 'error')
  )
}
