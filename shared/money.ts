/** Money is counted in whole cents: fractions of binary numbers lose some. */

/** No single amount is larger, so that the sums over a whole ledger stay exact too. */
export const MAX_AMOUNT_CENTS = 9_999_999_999_999

export const AMOUNT_PATTERN = /^(\d+)(?:\.(\d{0,2}))?$/

/** "12.5" is 1250, blank text 0. The label names the amount to the user when the text is none. */
export function parseAmountToCents(text: string, label: string): number {
  const cents = readAmountCents(text)
  if (cents === null) throw new Error(`${label}格式不正确，仅支持最多两位小数`)
  if (cents > MAX_AMOUNT_CENTS) throw new Error(`${label}不得超过 ${amountText(MAX_AMOUNT_CENTS)} 元`)
  return cents
}

/** An amount in cents while it is being typed: however large, and null for text that is none. */
export function readAmountCents(text: string): number | null {
  const trimmed = text.trim()
  if (!trimmed) return 0
  const match = AMOUNT_PATTERN.exec(trimmed)
  if (!match) return null
  const [, yuan = '', fraction = ''] = match
  return Number(yuan + fraction.padEnd(2, '0'))
}

/** An amount in cents on the sheet of opening balances, which also takes ".5", and whose sums stay exact at any size. */
export function readOpeningCents(text: string): bigint | null {
  const trimmed = text.trim()
  const match = /^(\d*)(?:\.(\d{0,2}))?$/.exec(trimmed)
  if (!match || trimmed === '.') return null
  const [, yuan = '', fraction = ''] = match
  return BigInt(yuan + fraction.padEnd(2, '0'))
}

/** A typed amount with its point: with a Chinese input method on, that key writes "。". */
export function withPoint(text: string): string {
  return text.replace(/[。．]/, '.')
}

export const INEXACT_AMOUNT_MESSAGE = '金额须精确到分且在安全范围内'

/** An amount as a document states it: of either sign, and as large as stays exact. "-10.500" is -1050. */
export function parseSignedAmountToCents(text: string): number {
  const [, sign, yuan = '', fraction = ''] = /^([+-]?)(\d*)(?:\.(\d*))?$/.exec(text.trim()) ?? []
  if (!yuan && !fraction) throw new Error('金额须为数字，例如 123.45')
  const cents = Number(yuan + fraction.slice(0, 2).padEnd(2, '0'))
  if (/[1-9]/.test(fraction.slice(2)) || !Number.isSafeInteger(cents)) throw new Error(INEXACT_AMOUNT_MESSAGE)
  return sign === '-' && cents > 0 ? -cents : cents
}

/** Cents as yuan with two decimals: 1234567 is "12,345.67", or "12345.67" without grouping. */
export function amountText(cents: number | bigint, { grouped = true }: { grouped?: boolean } = {}): string {
  // A number of 22 digits and more would turn into "1e+21".
  const isShort = Math.abs(Number(cents)) < 1e21
  const digits = (isShort ? cents.toString() : cents.toLocaleString('en', { useGrouping: false }))
    .replace('-', '')
    .padStart(3, '0')
  const yuan = digits.slice(0, -2)
  const sign = cents < 0 ? '-' : ''
  return `${sign}${grouped ? yuan.replace(/\B(?=(\d{3})+$)/g, ',') : yuan}.${digits.slice(-2)}`
}

export function sumAmounts(amounts: Iterable<bigint>): bigint {
  let sum = 0n
  for (const cents of amounts) sum += cents
  return sum
}

export const INEXACT_SUM_MESSAGE = '金额合计超出可精确计算的范围'

/** A sum as it leaves the books: exact, or refused. Sums are made as big integers, since no limit bounds them. */
export function toExactCents(sum: bigint): number {
  const cents = Number(sum)
  if (!Number.isSafeInteger(cents)) throw new Error(INEXACT_SUM_MESSAGE)
  return cents
}
