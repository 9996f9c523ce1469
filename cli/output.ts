import type { Writable } from 'node:stream'
import type { CommandResult } from '../main/commands/framework/types.ts'
import type { CliOutputMode } from './parse.ts'

/** The text to print or to store; the caller ends it with a line feed. */
export function renderCommandOutput(result: CommandResult, outputMode: CliOutputMode): string {
  return JSON.stringify(outputMode === 'pretty' ? pickShown(result) : result, null, 2)
}

/** Data goes to standard output, a failure to standard error: a pipe after the command reads only data. */
export function printCommandResult(result: CommandResult, outputMode: CliOutputMode): Promise<void> {
  const stream = result.status === 'success' ? process.stdout : process.stderr
  return writeLine(stream, renderCommandOutput(result, outputMode))
}

/** Resolves when the whole line has been handed over, however slowly it is read. */
export async function writeLine(stream: Writable, text: string): Promise<void> {
  await write(stream, text)
  // A disk that runs full cuts a write short without an error. Then the line feed fails.
  await write(stream, '\n')
}

/**
 * Resolves when the text has left the process. A reader that has gone, such as `head`, has seen what it wanted: that
 * is no failure.
 */
export function write(stream: Writable, text: string): Promise<void> {
  return new Promise((resolve, reject) => {
    if (stream.destroyed) return resolve()
    // The callback tells of errors; as an event that nobody hears they would end the process.
    if (stream.listenerCount('error') === 0) stream.on('error', () => {})
    stream.write(text, (error) => {
      if (!error || (error as NodeJS.ErrnoException).code === 'EPIPE') resolve()
      else reject(error)
    })
  })
}

function pickShown({ status, data, error }: CommandResult): unknown {
  if (status === 'success') return data ?? null
  return {
    code: error?.code ?? 'INTERNAL_ERROR',
    message: error?.message ?? '未知错误',
    details: error?.details ?? null,
  }
}
