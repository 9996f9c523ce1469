/** Ids are such numbers. Beyond the safe range one would stand for another record than was meant. */
export function isPositiveInteger(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) > 0
}

/** Reads a positive whole number, also when it comes as text. */
export function parsePositiveInteger(value: unknown): number | undefined {
  const number = parseDigits(value) ?? value
  return isPositiveInteger(number) ? number : undefined
}

/** The number that a text of nothing but digits stands for, however small or large. */
export function parseDigits(value: unknown): number | undefined {
  return typeof value === 'string' && /^[0-9]+$/.test(value.trim()) ? Number(value) : undefined
}
