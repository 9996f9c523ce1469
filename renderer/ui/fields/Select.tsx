import { Select as Kit } from '@base-ui/react/select'
import { Check, ChevronDown } from 'lucide-react'
import { type KeyboardEvent, type SyntheticEvent, useRef } from 'react'
import {
  classes,
  POPUP_CLASSES,
  POPUP_HEADING_CLASSES,
  POPUP_ITEM_CLASSES,
  SELECT_CLASSES,
} from '../classes.ts'
import { LongSelect } from './LongSelect.tsx'
import { isLeft, takeFound } from './leftList.ts'
import type { SelectOption, SelectProps } from './selectProps.ts'

/** From here on a list is searched rather than looked through. */
const LONG_LIST = 30

/** A choice from a list. Typing the first letters of an option finds it; a long list can be searched. */
export function Select<Value extends string | number>(props: SelectProps<Value>) {
  return props.options.length > LONG_LIST ? <LongSelect {...props} /> : <ShortSelect {...props} />
}

function ShortSelect<Value extends string | number>({
  value,
  options,
  onValueChange,
  placeholder = '请选择',
  disabled,
  invalid,
  id,
  name,
  className,
  'aria-label': label,
  actsAtOnce,
}: SelectProps<Value>) {
  // The kit takes the empty text for no choice; here it is a choice like any other, such as "all".
  const chosen = options.find((option) => option.value === value)
  const list = useRef<HTMLDivElement>(null)
  const foundByKeys = useRef<SelectOption<Value>>(undefined)
  // The highlighted option has the focus, and the mouse moves it, too.
  const isByKeys = useRef(false)

  function noteDevice({ type }: SyntheticEvent) {
    isByKeys.current = type === 'keydown'
  }

  /** A quick arrow comes before the open list has the focus, and would begin at its first option. */
  function hearEarlyKey(event: KeyboardEvent) {
    if (event.key.startsWith('Arrow')) list.current?.querySelector<HTMLElement>('[data-highlighted]')?.focus()
    noteDevice(event)
  }

  function changeOpen(opens: boolean, { reason }: Kit.Root.ChangeEventDetails) {
    if (!opens && isLeft(reason, actsAtOnce)) takeFound(foundByKeys.current, { value, onValueChange })
    foundByKeys.current = undefined
    isByKeys.current = false
    // The kit would give the option at which the list was last left back to the Tab key, which would lead there.
    const tabStops = opens ? list.current?.querySelectorAll<HTMLElement>('[data-tabindex]') : undefined
    for (const option of tabStops ?? []) delete option.dataset.tabindex
  }

  return (
    <Kit.Root<Value>
      items={options}
      value={value}
      disabled={disabled}
      name={name}
      onValueChange={(next) => next !== null && onValueChange(next)}
      onOpenChange={changeOpen}
    >
      <Kit.Trigger
        id={id}
        aria-label={label}
        aria-invalid={invalid || undefined}
        title={chosen?.label}
        onKeyDown={hearEarlyKey}
        className={classes(SELECT_CLASSES, className)}
      >
        <span className={classes('truncate', !chosen && 'text-faint')}>{chosen?.label ?? placeholder}</span>
        <ChevronDown size={16} className="shrink-0 text-muted" aria-hidden />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Positioner
          className="z-50 outline-none"
          sideOffset={4}
          align="start"
          alignItemWithTrigger={false}
        >
          <Kit.Popup
            onKeyDownCapture={noteDevice}
            onPointerMoveCapture={noteDevice}
            className={classes(POPUP_CLASSES, 'min-w-(--anchor-width) max-w-(--available-width)')}
          >
            <Kit.List
              ref={list}
              className="max-h-[min(var(--available-height),360px)] overflow-y-auto outline-none"
            >
              {options.length === 0 && <p className="px-2.5 py-1.5 text-faint">暂无可选项</p>}
              {options.map((option) => (
                <Kit.Item
                  key={option.value}
                  value={option.value}
                  disabled={option.disabled || option.isHeading}
                  // A window that comes back to the front gives the focus back from nowhere.
                  onFocus={({ relatedTarget }) => {
                    if (isByKeys.current && relatedTarget) foundByKeys.current = option
                  }}
                  className={classes(
                    POPUP_ITEM_CLASSES,
                    option.isHeading ? POPUP_HEADING_CLASSES : 'justify-between',
                  )}
                >
                  <Kit.ItemText className="truncate">{option.label}</Kit.ItemText>
                  <Kit.ItemIndicator className="shrink-0 text-accent">
                    <Check size={16} aria-hidden />
                  </Kit.ItemIndicator>
                </Kit.Item>
              ))}
            </Kit.List>
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  )
}
