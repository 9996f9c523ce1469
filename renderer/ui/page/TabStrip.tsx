/*
 * Draws a row of tabs with one panel below it and keeps no choice of its own. The caller holds
 * `value`, hears of another choice through `onValueChange`, and passes the view that belongs to
 * the new value as `children`.
 */
import { Tabs } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'
import { classes } from '../classes.ts'

export interface TabStripProps<Value extends string> {
  value: Value
  /**
   * Each value is also the React key of its tab, so no two may be the same.
   */
  tabs: readonly { value: Value; title: ReactNode }[]
  onValueChange: (value: Value) => void
  'aria-label': string
  className?: string
  /** The view of the chosen tab. */
  children?: ReactNode
}

/** Switches between the views of one page. */
export function TabStrip<Value extends string>({
  value,
  tabs,
  onValueChange,
  'aria-label': label,
  className,
  children,
}: TabStripProps<Value>) {
  // The one panel takes the chosen value as its own, so it stays the open one, and only `children`
  // changes what it shows.
  return (
    <Tabs.Root
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
      className={classes('flex min-h-0 flex-col gap-3', className)}
    >
      <Tabs.List aria-label={label} className="flex shrink-0 gap-5 border-b border-line">
        {tabs.map((tab) => (
          <Tabs.Tab
            key={tab.value}
            value={tab.value}
            className={
              '-mb-px h-9 rounded-t-control border-b-2 border-transparent px-1 text-muted transition-colors select-none ' +
              'hover:text-ink focus-ring data-active:border-accent data-active:font-semibold data-active:text-accent'
            }
          >
            {tab.title}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      <Tabs.Panel value={value} tabIndex={-1} className="flex min-h-0 flex-1 flex-col gap-3 outline-none">
        {children}
      </Tabs.Panel>
    </Tabs.Root>
  )
}
