import { Popover } from '@base-ui/react/popover'
import { Calendar } from 'lucide-react'
import { type ComponentType, type KeyboardEvent, useRef, useState } from 'react'
import { classes, FIELD_CLASSES, POPUP_CLASSES } from '../classes.ts'
import { type CalendarPanelProps, DatePanel, MonthPanel } from './CalendarPanel.tsx'
import { formatDate, formatMonth, parseDate, parseMonth } from './calendarText.ts'

export interface CalendarFieldProps {
  /** "2026-03" or "2026-03-18"; the empty text for none. */
  value: string
  /** Told only what is finished: a choice in the calendar, Enter, or leaving the field or the calendar. */
  onValueChange: (value: string) => void
  /** The calendar offers no day before or after. What is typed is left to the screen to judge. */
  min?: string
  max?: string
  /**
   * What can't be read stays in sight, marked, and counts as no value. Otherwise the field returns to the value it had.
   */
  strict?: boolean
  /** A choice changes more than this field: whoever leaves the calendar then takes nothing along. */
  actsAtOnce?: boolean
  /** Hears each key after the field itself: on Enter, `onValueChange` has been told. */
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void
  disabled?: boolean
  invalid?: boolean
  id?: string
  className?: string
  'aria-label'?: string
}

/** A month, typed (202603, 2026-3) or chosen. */
export function MonthField(props: CalendarFieldProps) {
  return (
    <CalendarField {...props} width="w-[122px]" format={formatMonth} parse={parseMonth} Panel={MonthPanel} />
  )
}

/** A date, typed (20260318, 2026-3-18, or only the day) or chosen. */
export function DateField(props: CalendarFieldProps) {
  return (
    <CalendarField {...props} width="w-[120px]" format={formatDate} parse={parseDate} Panel={DatePanel} />
  )
}

interface Kind {
  width: string
  format: (value: string) => string
  /** Is told the value too, over which the text was typed. */
  parse: (text: string, before: string) => string | null
  Panel: ComponentType<CalendarPanelProps>
}

function CalendarField({
  value,
  onValueChange,
  min,
  max,
  strict = false,
  actsAtOnce = false,
  onKeyDown,
  disabled,
  invalid = false,
  id,
  className,
  'aria-label': label,
  width,
  format,
  parse,
  Panel,
}: CalendarFieldProps & Kind) {
  const frame = useRef<HTMLSpanElement>(null)
  const input = useRef<HTMLInputElement>(null)
  const [isOpen, setOpen] = useState(false)
  // What is taken along from the calendar, once keys have moved in it.
  const pointed = useRef<string | null>(null)
  const lastReadable = useRef('')
  // What was typed belongs to the value it was typed over: when that changes from outside, it is dropped. Whoever is
  // still typing means to replace the new one, too.
  const [draft, setDraft] = useState<{ text: string; over: string; isUnreadable?: true } | null>(null)
  const isTyping = draft !== null && !draft.isUnreadable && document.activeElement === input.current
  const typed = isTyping || draft?.over === value ? draft.text : null

  const read = (text: string) => parse(text, value || lastReadable.current)

  function finish(text: string) {
    const next = read(text)
    if (next !== null) take(next)
    else if (!strict) setDraft(null)
    else {
      setDraft({ text, over: '', isUnreadable: true })
      if (value === '') return
      lastReadable.current = value
      onValueChange('')
    }
  }

  function take(next: string) {
    lastReadable.current = ''
    setDraft(null)
    // Whoever gives the same date once more has answered a refusal of another.
    if (next !== value || (next && !actsAtOnce)) onValueChange(next)
  }

  function close(next: string | null) {
    pointed.current = null
    setOpen(false)
    if (next) take(next)
  }

  /** Whoever goes on from a day to which keys have led means that day. */
  function changeOpen(opens: boolean, { reason }: Popover.Root.ChangeEventDetails) {
    if (opens) setOpen(true)
    else close(reason === 'escape-key' ? null : pointed.current)
  }

  /**
   * From such a day the Tab key goes on as from the field: a closed calendar is gone at once, and has given the focus back
   * before the key takes effect.
   */
  function leave(event: KeyboardEvent) {
    if (event.key === 'Tab' && pointed.current !== null) close(pointed.current)
  }

  /** What is typed next takes the place of the value, as after coming into the field. */
  function pickText() {
    if (document.activeElement === input.current) input.current?.select()
  }

  function press(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Enter' && typed !== null) {
      finish(typed)
      queueMicrotask(pickText)
    }
    if (event.key === 'Escape' && typed !== null) {
      event.stopPropagation()
      setDraft(null)
    }
    if (event.key === 'ArrowDown') {
      event.preventDefault()
      setOpen(true)
    }
    onKeyDown?.(event)
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={changeOpen}>
      <span ref={frame} className={classes('relative inline-flex items-center', className ?? width)}>
        <input
          ref={input}
          id={id}
          type="text"
          spellCheck={false}
          autoComplete="off"
          disabled={disabled}
          aria-label={label}
          aria-invalid={invalid || (typed !== null && draft?.isUnreadable) || undefined}
          value={typed ?? format(value)}
          onChange={(event) => setDraft({ text: event.target.value, over: value })}
          onFocus={(event) => event.target.select()}
          onBlur={() => typed !== null && finish(typed)}
          onKeyDown={press}
          className={classes(FIELD_CLASSES, 'h-8 pr-7 pl-2.5')}
        />
        <Popover.Trigger
          aria-label="打开日历"
          tabIndex={-1}
          disabled={disabled}
          className="absolute right-px flex size-[30px] items-center justify-center rounded-control text-muted hover:text-ink disabled:text-faint"
        >
          <Calendar size={16} aria-hidden />
        </Popover.Trigger>
      </span>
      {isOpen && (
        <Popover.Portal>
          <Popover.Positioner anchor={frame} align="start" sideOffset={4} className="z-50 outline-none">
            <Popover.Popup
              finalFocus={input}
              initialFocus={false}
              onKeyDown={leave}
              className={POPUP_CLASSES}
            >
              <Panel
                // A date typed before ↓ is told only when the calendar has the focus.
                value={(typed && read(typed)) || value}
                min={min}
                max={max}
                onChoose={close}
                onPoint={(next) => {
                  pointed.current = next && actsAtOnce ? '' : next
                }}
              />
            </Popover.Popup>
          </Popover.Positioner>
        </Popover.Portal>
      )}
    </Popover.Root>
  )
}
