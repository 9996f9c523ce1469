import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { writeLine } from '../output.ts'
import { runCliBatch } from '../runner.ts'

/** The shell is still to come. Until then whoever asks for it learns which commands there are. */
export async function runInteractiveCli(runtime: RuntimeContext): Promise<number> {
  await writeLine(process.stderr, '当前版本尚未提供交互式命令壳，以下是命令帮助。')
  return runCliBatch(runtime, [])
}
