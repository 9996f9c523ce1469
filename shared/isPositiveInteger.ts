/** Ids are such numbers. Beyond the safe range one would stand for another record than was meant. */
export function isPositiveInteger(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) > 0
}
