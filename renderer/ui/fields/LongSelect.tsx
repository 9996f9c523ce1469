import { Combobox } from '@base-ui/react/combobox'
import { useVirtualizer } from '@tanstack/react-virtual'
import { Check, ChevronDown, Search } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import {
  classes,
  POPUP_CLASSES,
  POPUP_HEADING_CLASSES,
  POPUP_ITEM_CLASSES,
  SELECT_CLASSES,
} from '../classes.ts'
import { isLeft, takeFound } from './leftList.ts'
import type { SelectOption, SelectProps } from './selectProps.ts'

const OPTION_HEIGHT = 32

/** A choice from hundreds, such as the subjects of a ledger: found by any part of its text. */
export function LongSelect<Value extends string | number>({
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
  const [isOpen, setOpen] = useState(false)
  // Held here, since the kit would search a closed list for the text of the chosen option.
  const [query, setQuery] = useState('')
  const scrollTo = useRef<(index: number) => void>(null)
  // What the mouse highlights on its way to a button is no choice.
  const foundByArrows = useRef<SelectOption<Value>>(undefined)
  const chosen = options.find((option) => option.value === value) ?? null
  const wanted = query.trim()
  const found = useFoundOptions(options, wanted)

  /** Whoever searches and goes on means what was found. Enter comes here when no option is highlighted. */
  function changeOpen(opens: boolean, { reason, cancel }: Combobox.Root.ChangeEventDetails) {
    const isEnter = reason === 'none'
    if (!opens && (isEnter || isLeft(reason, actsAtOnce))) {
      const option = foundByArrows.current ?? (wanted ? found[0] : undefined)
      if (!takeFound(option, { value, onValueChange }) && isEnter && wanted) return cancel()
    }
    foundByArrows.current = undefined
    setOpen(opens)
  }

  return (
    <Combobox.Root<SelectOption<Value>>
      virtualized
      autoHighlight
      items={options}
      filteredItems={found}
      value={chosen}
      isItemEqualToValue={(option, chosen) => option.value === chosen.value}
      // Keys on the closed list choose by the label, and a heading can't be chosen.
      itemToStringLabel={(option) => (option.isHeading ? '' : option.label)}
      itemToStringValue={(option) => String(option.value)}
      onValueChange={(option) => option && onValueChange(option.value)}
      open={isOpen}
      onOpenChange={changeOpen}
      inputValue={query}
      onInputValueChange={(text, { reason }) => {
        foundByArrows.current = undefined
        setQuery(reason === 'input-change' ? text : '')
      }}
      onItemHighlighted={(option, { reason, index }) => {
        if (reason !== 'keyboard') return
        foundByArrows.current = option
        scrollTo.current?.(index)
      }}
      disabled={disabled}
      name={name}
    >
      <Combobox.Trigger
        id={id}
        aria-label={label}
        aria-invalid={invalid || undefined}
        title={chosen?.label}
        className={classes(SELECT_CLASSES, 'data-placeholder:text-faint', className)}
      >
        <span className="truncate">
          <Combobox.Value placeholder={placeholder} />
        </span>
        <ChevronDown size={16} className="shrink-0 text-muted" aria-hidden />
      </Combobox.Trigger>
      <Combobox.Portal>
        <Combobox.Positioner className="z-50 outline-none" sideOffset={4} align="start">
          <Combobox.Popup
            aria-label={label ?? placeholder}
            className={classes(POPUP_CLASSES, 'w-[max(var(--anchor-width),280px)] max-w-(--available-width)')}
          >
            <div className="relative mb-1 flex items-center border-b border-line pb-1">
              <Search size={16} className="absolute left-2.5 text-muted" aria-hidden />
              <Combobox.Input
                placeholder="输入编码或名称查找"
                spellCheck={false}
                // The kit would filter only after the word: by then a click in mid-word has met another list.
                onCompositionStart={(event) => event.preventBaseUIHandler()}
                className="h-8 w-full bg-transparent pr-2.5 pl-[34px] outline-none"
              />
            </div>
            <Combobox.Empty>
              <p className="px-2.5 py-1.5 text-faint empty:hidden">没有符合的选项</p>
            </Combobox.Empty>
            <Combobox.List className="outline-none">
              <Options<Value> isOpen={isOpen} chosen={value} wanted={wanted} scrollTo={scrollTo} />
            </Combobox.List>
          </Combobox.Popup>
        </Combobox.Positioner>
      </Combobox.Portal>
    </Combobox.Root>
  )
}

/** Enter takes the first, so those that begin with the text come before the others: 2202 before 112202. */
function useFoundOptions<Value>(options: readonly SelectOption<Value>[], wanted: string) {
  const { contains, startsWith } = Combobox.useFilter()
  return useMemo(() => {
    if (!wanted) return options
    // No search finds a heading: it can't be chosen.
    const found = options.filter(({ label, isHeading }) => !isHeading && contains(label, wanted))
    const leading = new Set(found.filter(({ label }) => startsWith(label, wanted)))
    return [...leading, ...found.filter((option) => !leading.has(option))]
  }, [options, wanted, contains, startsWith])
}

interface OptionsProps<Value> {
  isOpen: boolean
  chosen: Value | null
  wanted: string
  scrollTo: RefObject<((index: number) => void) | null>
}

/** Draws only the options in sight. */
function Options<Value extends string | number>({ isOpen, chosen, wanted, scrollTo }: OptionsProps<Value>) {
  const options = Combobox.useFilteredItems<SelectOption<Value>>()
  const frame = useRef<HTMLDivElement>(null)
  const virtualizer = useVirtualizer({
    enabled: isOpen,
    count: options.length,
    getScrollElement: () => frame.current,
    estimateSize: () => OPTION_HEIGHT,
    overscan: 8,
  })
  scrollTo.current = (index) => virtualizer.scrollToIndex(index)

  // The list opens at the chosen option; what is searched for stands at its top.
  const showChosen = useEffectEvent((text: string) => {
    const index = text ? -1 : options.findIndex((option) => option.value === chosen)
    virtualizer.scrollToIndex(Math.max(0, index), { align: index < 0 ? 'start' : 'center' })
  })
  useEffect(() => {
    if (isOpen && options.length > 0) showChosen(wanted)
  }, [isOpen, options.length, wanted])

  return (
    <div
      ref={frame}
      role="presentation"
      // A frame that scrolls would be a stop of the Tab key.
      tabIndex={-1}
      className="max-h-[min(var(--available-height)-56px,320px)] overflow-y-auto"
    >
      <div role="presentation" className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          const option = options[index]
          return (
            option && (
              <Combobox.Item
                key={option.value}
                index={index}
                value={option}
                disabled={option.disabled || option.isHeading}
                aria-setsize={options.length}
                aria-posinset={index + 1}
                className={classes(
                  POPUP_ITEM_CLASSES,
                  'absolute inset-x-0 h-8',
                  option.isHeading ? POPUP_HEADING_CLASSES : 'justify-between',
                )}
                style={{ top: start }}
              >
                <span className="truncate">{option.label}</span>
                <Combobox.ItemIndicator className="shrink-0 text-accent">
                  <Check size={16} aria-hidden />
                </Combobox.ItemIndicator>
              </Combobox.Item>
            )
          )
        })}
      </div>
    </div>
  )
}
