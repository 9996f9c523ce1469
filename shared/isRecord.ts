/** Whether an untrusted value is what JSON calls an object: no list and not null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The fields of a request's record, none when it is something else. */
export function fieldsOf(request: unknown): Record<string, unknown> {
  return isRecord(request) ? request : {}
}
