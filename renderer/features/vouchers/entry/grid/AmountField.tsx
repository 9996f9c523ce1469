import { type ChangeEvent, type ComponentProps, type KeyboardEvent, useRef } from 'react'
import { CellField } from '../../../../ui/index.ts'

interface AmountFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onKeyDown'> {
  value: string
  /** Answers false when the text holds what no amount can. */
  onType: (text: string) => boolean
  onKeyDown: (event: KeyboardEvent) => void
}

/**
 * An amount of the voucher. Whoever types "-888" or "100+50" means another amount than the digits alone would make: from
 * the refused sign on, the cell takes nothing until it is emptied or left.
 */
export function AmountField({ value, onType, onKeyDown, ...rest }: AmountFieldProps) {
  const isClosed = useRef(false)
  const open = () => {
    isClosed.current = false
  }

  function type({ target }: ChangeEvent<HTMLInputElement>) {
    if (target.value === '') open()
    if (!isClosed.current) isClosed.current = !onType(target.value)
  }

  /** A sign that was refused doesn't stand there to be deleted, so a digit would go in its place. */
  function press(event: KeyboardEvent) {
    if (isClosed.current && ['Backspace', 'Delete'].includes(event.key)) {
      event.preventDefault()
      open()
      onType('')
    }
    onKeyDown(event)
  }

  /** What is typed over the whole text replaces it. */
  function select({ currentTarget: { selectionStart, selectionEnd } }: { currentTarget: HTMLInputElement }) {
    if (value !== '' && selectionStart === 0 && selectionEnd === value.length) open()
  }

  return (
    <CellField
      {...rest}
      inputMode="decimal"
      value={value}
      onChange={type}
      onKeyDown={press}
      onSelect={select}
      onBlur={open}
      className="text-right"
    />
  )
}
