/** What a signed-in user holds. The database keeps only the token's hash. */
export interface SessionIdentity {
  userId: number
  authRevision: number
  /** 64 lower-case hexadecimal digits; the secret of the session. */
  token: string
  /** ISO 8601 in UTC with milliseconds. */
  createdAt: string
}
