type Place = (string | number)[]

/**
 * Turns a message into text and loses nothing on the way: JSON, beside a list of the places that hold what JSON cannot
 * say. Runs in the pages too, from its own source, and therefore uses nothing outside itself.
 */
export function encodeMessage(message: unknown[]): string {
  const special: [Place, string][] = []
  const place: Place = []

  function visit(value: unknown): void {
    if (value === undefined) special.push([[...place], 'undefined'])
    else if (typeof value === 'number') {
      if (!Number.isFinite(value)) special.push([[...place], String(value)])
    } else if (typeof value === 'object') {
      if (value === null) return
      if (value instanceof Date) special.push([[...place], 'Date'])
      else if (value instanceof Map || value instanceof Set || ArrayBuffer.isView(value))
        throw new TypeError(`A message cannot hold a ${value.constructor.name}`)
      else visitParts(value)
    } else if (typeof value !== 'string' && typeof value !== 'boolean')
      throw new TypeError(`A message cannot hold a ${typeof value}`)
  }

  function visitParts(whole: object): void {
    if (Array.isArray(whole)) {
      for (let index = 0; index < whole.length; index++) visitAt(index, whole[index])
    } else for (const key of Object.keys(whole)) visitAt(key, (whole as Record<string, unknown>)[key])
  }

  function visitAt(key: string | number, value: unknown): void {
    place.push(key)
    visit(value)
    place.pop()
  }

  visitParts(message)
  return JSON.stringify(special.length === 0 ? { message } : { message, special })
}

export function decodeMessage(text: string): unknown[] {
  const { message, special = [] } = JSON.parse(text) as { message: unknown[]; special?: [Place, string][] }
  for (const [place, kind] of special) {
    const key = place.pop()!
    let whole = message as unknown as Record<string | number, unknown>
    for (const step of place) whole = whole[step] as typeof whole
    whole[key] =
      kind === 'undefined'
        ? undefined
        : kind === 'Date'
          ? new Date((whole[key] as string | null) ?? Number.NaN)
          : Number(kind)
  }
  return message
}
