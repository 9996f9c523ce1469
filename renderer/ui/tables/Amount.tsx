import { amountText } from '../../../shared/money.ts'

/** An amount in cents, with two decimals. Nothing is faint, so that the eye finds what moved. */
export function Amount({ cents, grouped = true }: { cents: number; grouped?: boolean }) {
  const text = amountText(cents, { grouped })
  return cents === 0 ? <span className="font-normal text-faint">{text}</span> : text
}
