/*
 * Builds the answer to a help request as an ordinary command result, so that it is printed like
 * any other. With an output path the help goes to a file first, and the result then tells only of
 * that file. The command names come from the executor's registry, the detailed entries from the
 * catalog.
 */
import { listCommandHelpEntries } from '../main/commands/catalog/catalog.ts'
import { createSuccessResult } from '../main/commands/framework/result.ts'
import type { CommandResult } from '../main/commands/framework/types.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import { listCommands } from './executor.ts'
import { writeHelpFile } from './helpFile.ts'
import type { CliOutputMode } from './parse.ts'
import { listShellBuiltInCommands } from './shell/shellBuiltins.ts'

export interface HelpRequest {
  showAll: boolean
  /** The file to write the help to, instead of printing it. */
  outputPath: string | undefined
  outputMode: CliOutputMode
}

export async function answerHelp(
  runtime: RuntimeContext,
  { showAll, outputPath, outputMode }: HelpRequest,
): Promise<CommandResult> {
  const help = buildHelpResult(showAll)
  return outputPath === undefined
    ? help
    : createSuccessResult(await writeHelpFile(runtime, outputPath, help, outputMode))
}

function buildHelpResult(showAll: boolean): CommandResult {
  // Several entries may share a domain; the set below keeps each domain once, in order of first
  // appearance. These details are added only for `showAll`.
  const allCommands = listCommandHelpEntries()
  return createSuccessResult({
    product: 'zelk-accounting',
    aliases: ['zelkacc'],
    usage:
      'zelkacc|zelk-accounting <domain> <action> [--payload-file path | --payload-stdin | --payload-json json] [--encoding auto|utf8|gbk] [--key value]',
    interactiveEntry: '无参数且当前终端为 TTY 时，直接进入 zelkacc 交互式命令壳',
    commands: listCommands(),
    ...(showAll && {
      builtinCommands: listShellBuiltInCommands(),
      allCommands,
      domains: [...new Set(allCommands.map(({ domain }) => domain))],
    }),
  })
}
