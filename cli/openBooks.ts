import { createErrorResult } from '../main/commands/framework/result.ts'
import { getDatabase } from '../main/database/connection.ts'
import { verifyPassword } from '../main/security/password.ts'
import { initializeDatabase } from '../main/services/databaseStart/init.ts'
import { InitialPasswordRequiredError } from '../main/services/databaseStart/initialPassword.ts'
import { findUserByUsername } from '../main/services/users/userAccounts.ts'
import { getExitCodeForResult } from './exitCode.ts'
import { printCommandResult } from './output.ts'

export interface FirstStartDialog {
  /** Answers null where nobody can be asked. */
  askPassword(): Promise<string | null>
  tell(message: string): unknown
}

/** Opens the books. New ones need the administrator's first password. */
export async function openBooks({ askPassword, tell }: FirstStartDialog): Promise<void> {
  try {
    initializeDatabase()
  } catch (error) {
    if (!(error instanceof InitialPasswordRequiredError)) throw error
    const initialAdminPassword = await askPassword()
    if (!initialAdminPassword) throw error
    initializeDatabase({ initialAdminPassword })
    const admin = findUserByUsername(getDatabase(), 'admin')
    if (admin && verifyPassword(initialAdminPassword, admin.password_hash).valid) return
    await tell('管理员 admin 的密码已在另一个窗口中设置，刚才输入的密码没有生效。请用先设置的密码登录。')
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
    await openBooks({ askPassword: askAtTerminal, tell: console.error })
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
