/*
 * Finds the path behind `--output` and stores the rendered help there.
 */
import { resolve } from 'node:path'
import type { CommandResult } from '../main/commands/framework/types.ts'
import { writeUserFile } from '../main/files/userFile.ts'
import { invalid } from '../main/runtime/commandError.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import { renderCommandOutput } from './output.ts'
import { type CliOutputMode, findFlagValue } from './parse.ts'

/** The file that the help is to be written to, instead of being printed. */
export function parseHelpOutputPath(words: readonly string[]): string | undefined {
  // Only the first `--output` counts. In `--output --all` the next word is a flag, so no path is
  // found and the call is refused.
  const index = words.indexOf('--output')
  if (index < 0) return undefined
  const path = findFlagValue(words, index)
  if (!path) throw invalid('--output 需要指定文件路径')
  return path
}

export async function writeHelpFile(
  runtime: RuntimeContext,
  path: string,
  help: CommandResult,
  outputMode: CliOutputMode,
): Promise<{ filePath: string; bytes: number }> {
  // A relative path starts from the process's working directory.
  const filePath = resolve(path)
  const text = `${renderCommandOutput(help, outputMode)}\n`
  await writeUserFile(runtime, filePath, text)
  // Bytes, not characters: a Chinese character takes three in UTF-8, and the final line feed
  // counts too.
  return { filePath, bytes: Buffer.byteLength(text) }
}
