export interface SelectOption<Value> {
  value: Value
  label: string
  disabled?: boolean
  /** Names the options that follow it, and can't be chosen itself. */
  isHeading?: boolean
}

export interface SelectProps<Value> {
  value: Value | null
  options: readonly SelectOption<Value>[]
  onValueChange: (value: Value) => void
  /** Shown while nothing is chosen. */
  placeholder?: string
  disabled?: boolean
  invalid?: boolean
  id?: string
  name?: string
  className?: string
  'aria-label'?: string
  /** A choice changes more than this field: a press beside its open list then takes nothing. */
  actsAtOnce?: boolean
}
