import { flushEmbeddedCliOutput, runEmbeddedCli } from '../../cli/embedded.ts'
import { FAILURE } from '../../cli/exitCode.ts'
import { CLI_FLAG } from '../../cli/parse.ts'
import type { Platform } from '../../platform/platform.ts'
import { closeDatabase } from '../database/connection.ts'
import { consumeEmbeddedCliState } from '../runtime/embeddedCliState.ts'

/**
 * Runs a command line in place of the desktop and ends the process. Returns only when a command has left a window
 * open: then the process lives as long as its windows.
 */
export async function runCommandLine(
  { application, windows }: Pick<Platform, 'application' | 'windows'>,
  argv: readonly string[],
): Promise<void> {
  let exitCode = await runEmbeddedCli(argv).catch((error) => report('CLI 执行异常', error))
  const { keepAliveUntilWindowClose, relaunchRequested } = consumeEmbeddedCliState()
  const isWindowLeft = exitCode === 0 && keepAliveUntilWindowClose && windows.list().length > 0
  if (isWindowLeft && !relaunchRequested) return

  try {
    closeDatabase()
  } catch (error) {
    exitCode = report('CLI 数据库关闭失败', error)
  }
  await flushEmbeddedCliOutput()
  if (relaunchRequested) application.relaunch(listWordsBeforeCommandLine(application.argv))
  application.exit(exitCode)
}

function report(message: string, error: unknown): number {
  console.error(message, error)
  return FAILURE
}

/** With the command line, the new start would run the same command again. */
function listWordsBeforeCommandLine(argv: readonly string[]): readonly string[] {
  return argv.slice(2, argv.indexOf(CLI_FLAG))
}
