/** How people name a voucher: its word and its number, 记-0007. */
export function toVoucherLabel(word: string, number: number): string {
  return `${word}-${String(number).padStart(4, '0')}`
}
