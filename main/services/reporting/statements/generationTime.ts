/** The time of generation as a statement keeps it: a text as it was given, else the given or the present moment. */
export function normalizeTimestamp(input?: unknown): string {
  if (typeof input === 'string' && input.trim()) return input
  return (input instanceof Date ? input : new Date()).toISOString()
}
