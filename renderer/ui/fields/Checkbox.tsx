/*
 * Draws a native checkbox in the app's colours, under an icon that CSS shows while the input is
 * checked or indeterminate. The caller holds the state: a click only reports the new value, and
 * the box changes once `checked` comes back changed.
 */
import { Check, Minus } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../classes.ts'

export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'checked' | 'ref'> {
  checked: boolean
  /** Some of what it stands for is on, some is off. */
  mixed?: boolean
  onCheckedChange?: (checked: boolean) => void
  /** The words beside it. Without them it needs an `aria-label`. */
  children?: ReactNode
}

export function Checkbox({
  checked,
  mixed = false,
  onCheckedChange,
  children,
  className,
  ...rest
}: CheckboxProps) {
  // `mixed` wins over `checked` here.
  const Mark = mixed ? Minus : Check
  const box = (
    <span className={classes('relative inline-flex size-4 shrink-0', !children && className)}>
      <input
        {...rest}
        type="checkbox"
        checked={checked}
        ref={(input) => {
          // HTML has no attribute for this state, only the property. The callback is a new
          // function at each render, so React runs it again and the property keeps up with
          // `mixed`.
          if (input) input.indeterminate = mixed
        }}
        onChange={(event) => onCheckedChange?.(event.target.checked)}
        className={
          'peer size-4 appearance-none rounded-[4px] border border-edge bg-sheet transition-colors hover:border-accent ' +
          'checked:border-accent checked:bg-accent indeterminate:border-accent indeterminate:bg-accent focus-ring ' +
          'disabled:border-line disabled:bg-ground disabled:checked:bg-edge disabled:indeterminate:bg-edge'
        }
      />
      <Mark
        size={12}
        strokeWidth={3}
        aria-hidden
        className="pointer-events-none absolute top-0.5 left-0.5 hidden text-sheet peer-checked:block peer-indeterminate:block"
      />
    </span>
  )
  // `className` goes to the outermost element: the span here, the label below.
  if (!children) return box
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box holds the control
    <label
      className={classes(
        'inline-flex items-center gap-2 select-none',
        rest.disabled && 'text-faint',
        className,
      )}
    >
      {box}
      <span>{children}</span>
    </label>
  )
}
