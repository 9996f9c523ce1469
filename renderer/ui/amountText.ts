/** Cents as yuan with two decimals: 1234567 is "12,345.67", or "12345.67" without grouping. */
export function amountText(cents: number, { grouped = true }: { grouped?: boolean } = {}): string {
  const digits = Math.abs(cents).toString().padStart(3, '0')
  const yuan = digits.slice(0, -2)
  const sign = cents < 0 ? '-' : ''
  return `${sign}${grouped ? yuan.replace(/\B(?=(\d{3})+$)/g, ',') : yuan}.${digits.slice(-2)}`
}
