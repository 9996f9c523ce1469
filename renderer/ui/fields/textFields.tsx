/*
 * Text controls for forms, and the label that stands around them. TextInput draws the frame, icon
 * and end slot, and PasswordInput is a TextInput that fills the end slot with its eye button.
 * TextInput and TextArea hand native props on to their element and report a change twice, as the
 * event and as plain text. They keep no text of their own; whether a field is controlled depends
 * on the value or defaultValue passed in.
 */
import { Eye, EyeOff, type LucideIcon } from 'lucide-react'
import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react'
import { classes, FIELD_CLASSES } from '../classes.ts'

export interface FieldProps {
  label: ReactNode
  /** Stands below the control: what to type, or what is wrong with it. */
  note?: ReactNode
  /**
   * Takes the place of the note while it is set, and is announced as an alert.
   */
  error?: ReactNode
  /** Puts the label to the left of the control, as filter rows have it. */
  inline?: boolean
  className?: string
  /**
   * Rendered inside the label element, so a click on the label's text reaches the control without
   * an id.
   */
  children: ReactNode
}

/** A control with its label. */
export function Field({ label, note, error, inline = false, className, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control comes in as a child
    <label className={classes(inline ? 'flex items-center gap-2' : 'flex flex-col gap-1', className)}>
      <span className={classes('text-muted', inline ? 'shrink-0 text-body' : 'text-note')}>{label}</span>
      {children}
      {note && !error && <span className="text-note text-muted">{note}</span>}
      {error && (
        <span role="alert" className="text-note text-bad">
          {error}
        </span>
      )}
    </label>
  )
}

export interface TextInputProps extends Omit<ComponentProps<'input'>, 'size'> {
  /**
   * Gets the new text itself, after onChange has had the event.
   */
  onValueChange?: (value: string) => void
  invalid?: boolean
  icon?: LucideIcon
  /** A small control at the end of the field. */
  end?: ReactNode
  large?: boolean
}

export function TextInput({
  onValueChange,
  onChange,
  invalid = false,
  icon: Icon,
  end,
  large = false,
  className,
  ...rest
}: TextInputProps) {
  // The order around the spread matters: callers may override spellCheck and autoComplete, which
  // stand before it, but not aria-invalid or onChange, which stand after it. The className goes to
  // the outer span, so a width given there sizes the whole field with its icon and end control.
  return (
    <span className={classes('fills relative inline-flex min-w-0 items-center', className)}>
      {Icon && <Icon size={16} className="pointer-events-none absolute left-2.5 text-muted" aria-hidden />}
      <input
        spellCheck={false}
        autoComplete="off"
        {...rest}
        aria-invalid={invalid || undefined}
        onChange={(event) => {
          onChange?.(event)
          onValueChange?.(event.target.value)
        }}
        className={classes(
          FIELD_CLASSES,
          large ? 'h-[38px]' : 'h-8',
          Icon ? 'pl-[34px]' : 'pl-2.5',
          end ? 'pr-9' : 'pr-2.5',
        )}
      />
      {end && <span className="absolute right-px flex">{end}</span>}
    </span>
  )
}

/** A password that can be looked at. */
export function PasswordInput(props: Omit<TextInputProps, 'type' | 'end'>) {
  // Lives as long as the component, so a password starts hidden each time the field is mounted.
  const [visible, setVisible] = useState(false)
  const Icon = visible ? EyeOff : Eye
  return (
    <TextInput
      {...props}
      type={visible ? 'text' : 'password'}
      end={
        <button
          type="button"
          aria-label={visible ? '隐藏密码' : '显示密码'}
          disabled={props.disabled}
          onMouseDown={leaveFocusToField}
          onClick={() => setVisible(!visible)}
          className="flex size-[30px] items-center justify-center rounded-control border border-transparent text-muted hover:text-ink focus-ring"
        >
          <Icon size={16} aria-hidden />
        </button>
      }
    />
  )
}

/** Whoever has pressed the eye types on in the password. */
function leaveFocusToField(event: MouseEvent<HTMLElement>) {
  // Keeps the browser from moving the focus to the button when the mouse goes down; the click
  // still follows.
  event.preventDefault()
  // The span around the button holds no input, so the search climbs to TextInput's outer span and
  // finds the field there. This also brings the focus in when it was elsewhere before the press.
  event.currentTarget.closest(':has(input)')?.querySelector('input')?.focus()
}

export interface TextAreaProps extends ComponentProps<'textarea'> {
  onValueChange?: (value: string) => void
  invalid?: boolean
}

/**
 * Unlike in TextInput, className lands on the element itself, and a caller's rows replaces the
 * three given here.
 */
export function TextArea({ onValueChange, onChange, invalid = false, className, ...rest }: TextAreaProps) {
  return (
    <textarea
      rows={3}
      spellCheck={false}
      {...rest}
      aria-invalid={invalid || undefined}
      onChange={(event) => {
        onChange?.(event)
        onValueChange?.(event.target.value)
      }}
      className={classes(FIELD_CLASSES, 'resize-none px-2.5 py-1.5', className)}
    />
  )
}
