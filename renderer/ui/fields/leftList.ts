import type { SelectOption, SelectProps } from './selectProps.ts'

/** Whether an open list closes since its user goes on: by Tab, or by a press elsewhere unless a choice acts at once. */
export function isLeft(reason: string, actsAtOnce = false): boolean {
  return reason === 'focus-out' || (!actsAtOnce && (reason === 'outside-press' || reason === 'trigger-press'))
}

/** Chooses what the keys have found, and tells whether it is a choice at all. */
export function takeFound<Value>(
  found: SelectOption<Value> | undefined,
  { value, onValueChange }: Pick<SelectProps<Value>, 'value' | 'onValueChange'>,
): boolean {
  if (!found || found.disabled || found.isHeading) return false
  // A subject that is chosen anew would drop the auxiliary item below it.
  if (found.value !== value) onValueChange(found.value)
  return true
}
