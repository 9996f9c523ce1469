import { DateField, Field, TextInput } from '../../ui/index.ts'

interface LocalTimeFieldProps {
  label: string
  /** "YYYY-MM-DDTHH:MM" as it is typed; the empty text for none. */
  value: string
  onValueChange: (value: string) => void
  /** Stands beside a date as soon as one is chosen. */
  usualTime: string
  disabled: boolean
}

/** A moment to the minute, where the user sits. */
export function LocalTimeField({ label, value, onValueChange, usualTime, disabled }: LocalTimeFieldProps) {
  const [date = '', time = ''] = value.split('T')
  return (
    <Field label={label}>
      <span className="flex gap-1">
        <DateField
          className="w-[116px] shrink-0"
          disabled={disabled}
          value={date}
          onValueChange={(next) => onValueChange(next && `${next}T${time || usualTime}`)}
        />
        <TextInput
          aria-label={`${label}（时:分）`}
          placeholder="时:分"
          disabled={disabled}
          value={time}
          onValueChange={(next) => onValueChange(date || next ? `${date}T${next}` : '')}
        />
      </span>
    </Field>
  )
}
