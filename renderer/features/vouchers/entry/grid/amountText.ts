import { AMOUNT_PATTERN, withPoint } from '../../../../../shared/money.ts'

export interface AmountFault {
  text: string
  /** A digit too many is only left out. Behind any other sign, the next digits would make another amount. */
  closesCell: boolean
}

/** "=" arrives as text only when an input method has taken its key. */
export function asksForBalance(text: string): boolean {
  return /[=＝]$/.test(text)
}

/**
 * What is typed or pasted, as the cell takes it. A point that got lost would make ten times the amount: an input method
 * writes "。", and cents begin with ".". Commas go where they part thousands, as does one that was typed just now; one
 * that stands alone was meant for a point. A blank between digits stays: it parts two cells of a spreadsheet.
 */
export function readAmountText(text: string): string {
  const plain = withPoint(text)
    .trim()
    .replaceAll('，', ',')
    .replace(/(?<=.),$/, '')
  if (plain === '.') return '0.'
  return /^\d{1,3}(,\d{3})+(\.|$)/.test(plain) ? plain.replaceAll(',', '') : plain
}

/** Why the cell refuses a text, in the user's words. */
export function findAmountFault(text: string): AmountFault | null {
  const amount = readAmountText(text)
  if (amount === '' || AMOUNT_PATTERN.test(amount) || asksForBalance(text)) return null
  if (/^\d+\.\d+$/.test(amount)) return { text: '金额最多两位小数', closesCell: false }
  const sign = /[\d.]\s+[\d.]/.test(amount) ? '空格' : (/[^\d.\s]/u.exec(amount)?.[0] ?? '.')
  const reason = sign === ',' ? '金额中的逗号只能分隔千位' : `金额不能含“${sign}”`
  return { text: `${reason}，请清空此格后重新输入`, closesCell: true }
}
