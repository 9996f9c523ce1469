/**
 * Hands a session's secret to a child process. On its command line every user of the machine could read it.
 */
export const SESSION_TOKEN_VARIABLE = 'ZELKACC_SESSION_TOKEN'

/** Takes the secret out of the environment, so that no further process inherits it. */
export function takeHandedToken(): string | undefined {
  const token = process.env[SESSION_TOKEN_VARIABLE]
  delete process.env[SESSION_TOKEN_VARIABLE]
  return token
}
