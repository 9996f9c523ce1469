import { type ChangeEvent, type ComponentProps, type KeyboardEvent, useRef } from 'react'
import { CellField } from '../../../../ui/index.ts'
import type { AmountFault } from './amountText.ts'

interface AmountFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onKeyDown'> {
  value: string
  /** Answers why the text was refused, if it was. */
  onType: (text: string) => AmountFault | null
  onKeyDown: (event: KeyboardEvent) => void
}

/**
 * An amount of the voucher. Whoever types "-888" or "100+50" means another amount than the digits alone would make: from
 * the refused sign on, the cell takes nothing until it is emptied or left.
 */
export function AmountField({ value, onType, onKeyDown, ...rest }: AmountFieldProps) {
  const isClosed = useRef(false)
  /** How many digits stood before the last comma. */
  const comma = useRef<number | null>(null)
  /** The amount that is selected as a whole: what comes next takes its place. */
  const selected = useRef<string | null>(null)

  function open() {
    isClosed.current = false
    comma.current = null
  }

  function type({ target: { value: text } }: ChangeEvent<HTMLInputElement>) {
    if (text.length <= (comma.current ?? 0)) open()
    if (isClosed.current) return
    if (/^\d+[,，]$/.test(text)) comma.current = value.length
    const fault = onType(text)
    // An amount that was pasted as a whole is complete: the next digits are those of another one. An input method writes
    // "——" at once, and there they are still to come.
    const isComplete = /\d/.test(text) && (value === '' || selected.current === value)
    isClosed.current = fault?.closesCell === true && !isComplete
    const isReplaced = selected.current === value || (isClosed.current && !text.includes(value))
    if (fault && isReplaced) refuseOverEmpty(text)
  }

  /** The amount that stood there is not meant any more. */
  function refuseOverEmpty(text: string) {
    onType('')
    onType(text)
  }

  /** A comma that parted no thousands was meant for a point: 12,50 is not 1250. */
  function leave() {
    const place = comma.current
    open()
    if (place === null || (value.replace(/\..*/, '').length - place) % 3 === 0) return
    refuseOverEmpty(`${value.slice(0, place)},${value.slice(place)}`)
  }

  /** A sign that was refused, or a comma, doesn't stand there to be deleted, so a digit would go in its place. */
  function press(event: KeyboardEvent) {
    const deletesComma = event.key === 'Backspace' && comma.current === value.length
    if (deletesComma) event.preventDefault()
    if (deletesComma || event.key === '=') comma.current = null
    if ((isClosed.current || value === '') && ['Backspace', 'Delete'].includes(event.key)) {
      event.preventDefault()
      open()
      onType('')
    }
    onKeyDown(event)
  }

  /** What is typed over the whole text replaces it. */
  function select({ currentTarget: { selectionStart, selectionEnd } }: { currentTarget: HTMLInputElement }) {
    const isWhole = value !== '' && selectionStart === 0 && selectionEnd === value.length
    selected.current = isWhole ? value : null
    if (isWhole) open()
  }

  return (
    <CellField
      {...rest}
      inputMode="decimal"
      value={value}
      onChange={type}
      onKeyDown={press}
      onSelect={select}
      onBlur={leave}
      className="text-right"
    />
  )
}
