import { LoaderCircle, type LucideIcon } from 'lucide-react'
import { type ComponentProps, type FocusEvent, type KeyboardEvent, type MouseEvent, useState } from 'react'
import { classes } from './classes.ts'
import { createKeyPresses, dropSecondClick } from './secondClick.ts'
import { useLate } from './useLate.ts'

export type ButtonKind = 'plain' | 'primary' | 'quiet' | 'danger' | 'dangerPlain' | 'balanced'

export interface ButtonProps extends ComponentProps<'button'> {
  /** `primary`: what the user came to do, once a screen. `balanced`: the sums agree, saving is the next step. */
  kind?: ButtonKind
  icon?: LucideIcon
  /** Puts the icon behind the word. */
  iconAtEnd?: boolean
  large?: boolean
  /** Its own work is running: takes no press, keeps the focus, and says so when it lasts. */
  busy?: boolean
  /** Replaces the text while busy, such as "保存中...". */
  busyText?: string
  /** For stepping and paging: every press counts. Otherwise a double click, or a key held or pressed twice, is one. */
  repeats?: boolean
}

export function Button({
  kind = 'plain',
  icon: Icon,
  iconAtEnd = false,
  large = false,
  busy = false,
  busyText,
  repeats = false,
  className,
  children,
  onClick,
  onKeyDown,
  onBlur,
  type = 'button',
  ...rest
}: ButtonProps) {
  const showsBusy = useLate(busy)
  const [keyPresses] = useState(createKeyPresses)
  // Where no icon makes room for the sign, it stands over the word: the buttons beside it don't move.
  const coversWord = showsBusy && !Icon && !busyText
  const mark = showsBusy ? (
    <LoaderCircle
      size={16}
      className={classes('shrink-0 animate-spin', coversWord && 'absolute text-muted')}
      aria-hidden
    />
  ) : (
    Icon && <Icon size={16} className="shrink-0" aria-hidden />
  )

  function press(event: MouseEvent<HTMLButtonElement>) {
    if (!repeats && event.detail > 0) dropSecondClick()
    // Enter in a field presses its form's button, too. Whoever types on there asks for something new each time.
    const hasFocus = event.currentTarget === document.activeElement
    if (busy || (!repeats && hasFocus && keyPresses.isSecond(event))) event.preventDefault()
    else onClick?.(event)
  }

  function pressKey(event: KeyboardEvent<HTMLButtonElement>) {
    if (!repeats && event.repeat && event.key === 'Enter') event.preventDefault()
    onKeyDown?.(event)
  }

  function leave(event: FocusEvent<HTMLButtonElement>) {
    // A button that its own work switches off loses the focus to nothing, and gets it back.
    if (event.relatedTarget) keyPresses.forget()
    onBlur?.(event)
  }

  return (
    <button
      {...rest}
      type={type}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={press}
      onKeyDown={pressKey}
      onBlur={leave}
      className={classes(
        'inline-flex shrink-0 items-center justify-center gap-2 rounded-control border text-body whitespace-nowrap',
        'transition-colors select-none focus-ring',
        large ? 'h-[38px] px-4' : 'h-8 px-3',
        showsBusy ? DISABLED : `${KINDS[kind]} ${DISABLED_STATE}`,
        className,
      )}
    >
      {!iconAtEnd && mark}
      {coversWord ? (
        <span className="text-transparent">{children}</span>
      ) : (
        (showsBusy && busyText) || children
      )}
      {iconAtEnd && mark}
    </button>
  )
}

export interface IconButtonProps extends Omit<ButtonProps, 'children' | 'busyText' | 'iconAtEnd'> {
  icon: LucideIcon
  /** What it does, for the tooltip and for screen readers. */
  label: string
}

/** A button whose sign alone is plain: close, add, show the password. */
export function IconButton({ label, kind = 'quiet', className, ...rest }: IconButtonProps) {
  return (
    <Button
      {...rest}
      kind={kind}
      aria-label={label}
      title={label}
      className={classes('w-8 px-0!', className)}
    />
  )
}

const DISABLED = 'border-line bg-ground text-faint'
const DISABLED_STATE = 'disabled:border-line disabled:bg-ground disabled:text-faint disabled:shadow-none'

const KINDS: Record<ButtonKind, string> = {
  plain: 'border-edge bg-sheet text-ink hover:bg-hover active:bg-picked',
  primary: 'border-accent bg-accent text-sheet hover:bg-accent-pressed active:bg-accent-pressed',
  quiet:
    'border-transparent bg-transparent text-muted hover:bg-hover hover:text-ink active:bg-picked ' +
    'disabled:border-transparent! disabled:bg-transparent!',
  danger: 'border-bad bg-bad text-sheet hover:bg-bad-pressed active:bg-bad-pressed',
  dangerPlain: 'border-edge bg-sheet text-bad hover:border-bad hover:bg-bad-weak active:bg-bad-weak',
  balanced: 'border-good bg-sheet text-good shadow-[inset_0_0_0_1px_var(--color-good)] hover:bg-good-weak',
}
