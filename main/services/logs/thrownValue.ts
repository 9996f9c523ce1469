/** What a log says about a thrown value, which may be anything. */
export function describeThrownValue(value: unknown): { errorMessage?: string; errorStack: string | null } {
  if (value instanceof Error) return { errorMessage: value.message, errorStack: value.stack ?? null }
  if (value === undefined || value === null) return { errorStack: null }
  return { errorMessage: String(value), errorStack: null }
}
