import { type ComponentProps, useRef } from 'react'
import { CELL_FIELD_CLASSES, classes, type SelectOption } from '../../../ui/index.ts'

export interface CellSelectProps<Value> extends Omit<ComponentProps<'select'>, 'value'> {
  value: Value
  options: readonly SelectOption<Value>[]
  onValueChange: (value: Value) => void
}

/**
 * A choice in a cell of the grid. Five of them stand in every line, and lines scroll by in dozens: only the browser's
 * own list is light enough for that. It is dressed like the others.
 */
export function CellSelect<Value extends string | number>({
  value,
  options,
  onValueChange,
  className,
  ...rest
}: CellSelectProps<Value>) {
  const isOffered = options.some((option) => option.value === value)
  const foundByKeys = useRef<SelectOption<Value>>(undefined)

  function takeFound() {
    const found = foundByKeys.current
    if (found && found.value !== value) onValueChange(found.value)
  }

  return (
    <select
      {...rest}
      value={value}
      onChange={({ target }) => onValueChange(options[target.selectedIndex]!.value)}
      onFocus={({ target, relatedTarget }) => {
        // From option to option the focus goes by keys, or where the mouse presses.
        const isByKeys = isOption(target) && isOption(relatedTarget) && !target.matches(':active')
        // A window that comes back to the front gives the focus back from nowhere.
        if (relatedTarget) foundByKeys.current = isByKeys ? options[target.index] : undefined
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) takeFound()
      }}
      // While the list is open an option has the focus, and Escape closes only the list.
      onKeyDown={(event) => {
        if (event.key === 'Tab') takeFound()
        if (event.key === 'Escape' && event.target !== event.currentTarget) event.stopPropagation()
      }}
      className={classes(CELL_FIELD_CLASSES, LIST_CLASSES, className)}
    >
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
      {/* What is stored shows, though it can't be chosen any more. */}
      {!isOffered && (
        <option value={value} hidden>
          {value}
        </option>
      )}
    </select>
  )
}

function isOption(target: EventTarget | null): target is HTMLOptionElement {
  return target instanceof HTMLOptionElement
}

const LIST_CLASSES =
  'cell-list text-left open:shadow-[inset_0_0_0_2px_var(--color-accent)] ' +
  // The line under the pointer shows where there is a choice.
  '[&::picker-icon]:opacity-0 group-hover:enabled:[&::picker-icon]:opacity-100 focus-visible:[&::picker-icon]:opacity-100'
