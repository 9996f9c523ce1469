/** A record that nobody has checked yet. */
export type Fields = Record<string, unknown>

/** Whether an untrusted value is what JSON calls an object: no list and not null. */
export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The fields of a request's record, none when it is something else. */
export function fieldsOf(request: unknown): Fields {
  return isRecord(request) ? request : {}
}
