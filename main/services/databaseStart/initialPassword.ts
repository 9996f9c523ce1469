const INITIAL_PASSWORD_VARIABLE = 'ZELKACC_INITIAL_ADMIN_PASSWORD'

/**
 * New books need the administrator's first password, and nobody has given one. Who can ask the user does so
 * and initialises again with the answer; everybody else shows the message.
 */
export class InitialPasswordRequiredError extends Error {
  override readonly name = 'InitialPasswordRequiredError'

  constructor() {
    super(`首次使用需要设置管理员 admin 的初始密码，请设置环境变量 ${INITIAL_PASSWORD_VARIABLE} 后重试`)
  }
}

export function readInitialPassword(): string | undefined {
  return process.env[INITIAL_PASSWORD_VARIABLE] || undefined
}
