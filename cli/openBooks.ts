import { createErrorResult } from '../main/commands/framework/result.ts'
import { initializeDatabase } from '../main/services/databaseStart/init.ts'
import { InitialPasswordRequiredError } from '../main/services/databaseStart/initialPassword.ts'
import { getExitCodeForResult } from './exitCode.ts'
import { printCommandResult } from './output.ts'

/**
 * Opens the books. New ones need the administrator's first password: `askInitialPassword` gets it from the user, or
 * answers null where nobody can be asked.
 */
export async function openBooks(askInitialPassword: () => Promise<string | null>): Promise<void> {
  try {
    initializeDatabase()
  } catch (error) {
    if (!(error instanceof InitialPasswordRequiredError)) throw error
    const initialAdminPassword = await askInitialPassword()
    if (!initialAdminPassword) throw error
    initializeDatabase({ initialAdminPassword })
  }
}

export interface CommandLineRun {
  needsBooks: boolean
  run(): Promise<number>
  afterOpening?(): void
}

/**
 * Runs a command line on open books and answers its exit code; help needs no books. Where they cannot be opened, no
 * command has run: the reason is told in the form of a command's failure.
 */
export async function runOnBooks({ needsBooks, run, afterOpening }: CommandLineRun): Promise<number> {
  if (!needsBooks) return run()
  try {
    await openBooks(askAtTerminal)
    afterOpening?.()
  } catch (error) {
    const failure = createErrorResult(error)
    await printCommandResult(failure, 'json')
    return getExitCodeForResult(failure)
  }
  return run()
}

async function askAtTerminal(): Promise<string | null> {
  if (!process.stdin.isTTY || !process.stderr.isTTY) return null
  const { askNewPassword } = await import('./askNewPassword.ts')
  return askNewPassword('首次使用，请为管理员 admin 设置初始密码。')
}
