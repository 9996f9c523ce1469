type Place = (string | number)[]

/** Records by their columns. A column of texts names each text once, and says for every record which one it has. */
interface Columns {
  names: string[]
  columns: { texts?: unknown[]; values: unknown[] }[]
}

/**
 * Turns a message into text and loses nothing on the way: JSON, beside a list of the places that hold what JSON cannot
 * say. A long list of like records goes by its columns, which is a sixth of the text. Runs in the pages too, from its
 * own source, and therefore uses nothing outside itself.
 */
export function encodeMessage(message: unknown[]): string {
  const special: [Place, string][] = []
  const place: Place = []
  const note = (kind: string) => void special.push([[...place], kind])

  /** Gives back what JSON is to say in the value's place. */
  function visit(value: unknown): unknown {
    if (value === undefined) note('undefined')
    else if (typeof value === 'number') {
      if (!Number.isFinite(value)) note(String(value))
    } else if (typeof value === 'object') {
      if (value === null) return value
      if (value instanceof Date) note('Date')
      else if (value instanceof Map || value instanceof Set || ArrayBuffer.isView(value))
        throw new TypeError(`A message cannot hold a ${value.constructor.name}`)
      else {
        const columns = Array.isArray(value) && value.length >= 100 && toColumns(value)
        if (!columns) return visitParts(value)
        note('records')
        return columns
      }
    } else if (typeof value !== 'string' && typeof value !== 'boolean')
      throw new TypeError(`A message cannot hold a ${typeof value}`)
    return value
  }

  function visitParts(whole: object): object {
    let said = whole as Record<string | number, unknown>
    function visitAt(key: string | number, value: unknown): void {
      place.push(key)
      const part = visit(value)
      place.pop()
      if (Object.is(part, value)) return
      if (said === whole) said = (Array.isArray(whole) ? [...whole] : { ...whole }) as typeof said
      said[key] = part
    }
    if (Array.isArray(whole)) {
      for (let index = 0; index < whole.length; index++) visitAt(index, whole[index])
    } else for (const key of Object.keys(whole)) visitAt(key, (whole as typeof said)[key])
    return said
  }

  /** Only for records of the same fields that hold nothing but what JSON can say. */
  function toColumns(records: unknown[]): Columns | undefined {
    const names = Object.keys(records[0] ?? {})
    for (const record of records) {
      if (typeof record !== 'object' || record === null || Array.isArray(record)) return undefined
      const own = Object.keys(record)
      if (own.length === 0 || own.length !== names.length) return undefined
      for (let index = 0; index < own.length; index++) if (own[index] !== names[index]) return undefined
    }
    const columns: Columns['columns'] = []
    for (const name of names) {
      const values = records.map((record) => (record as Record<string, unknown>)[name])
      let hasText = false
      for (const value of values) {
        if (typeof value === 'string') hasText = true
        else if (value !== null && typeof value !== 'boolean' && !Number.isFinite(value)) return undefined
      }
      columns.push(hasText ? nameTexts(values) : { values })
    }
    return { names, columns }
  }

  function nameTexts(values: unknown[]): Columns['columns'][number] {
    const numbers = new Map<unknown, number>()
    const numberOf = (value: unknown) => {
      const known = numbers.get(value)
      if (known === undefined) numbers.set(value, numbers.size)
      return known ?? numbers.size - 1
    }
    return { values: values.map(numberOf), texts: [...numbers.keys()] }
  }

  const said = visitParts(message)
  return JSON.stringify(special.length === 0 ? { message: said } : { message: said, special })
}

export function decodeMessage(text: string): unknown[] {
  const { message, special = [] } = JSON.parse(text) as { message: unknown[]; special?: [Place, string][] }

  function toRecords({ names, columns }: Columns): Record<string, unknown>[] {
    return columns[0]!.values.map((_, index) => {
      const record: Record<string, unknown> = {}
      for (let column = 0; column < names.length; column++) {
        const { texts, values } = columns[column]!
        record[names[column]!] = texts ? texts[values[index] as number] : values[index]
      }
      return record
    })
  }

  for (const [place, kind] of special) {
    const key = place.pop()!
    let whole = message as unknown as Record<string | number, unknown>
    for (const step of place) {
      // A page that was led astray must not reach what all objects share.
      if (!Object.hasOwn(whole, step)) throw new TypeError('The message names a place that it does not have')
      whole = whole[step] as typeof whole
    }
    const said = whole[key]
    if (kind === 'undefined') whole[key] = undefined
    else if (kind === 'records') whole[key] = toRecords(said as Columns)
    else if (kind === 'Date') whole[key] = new Date((said as string | null) ?? Number.NaN)
    else whole[key] = Number(kind)
  }
  return message
}
