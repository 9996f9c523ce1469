/*
 * Draws the auxiliary categories as vertical tabs next to one panel with the caller's content. The
 * chosen category lives with the caller: a tab reports its value through `onValueChange`, and the
 * new `value` then marks both the tab and the panel.
 */
import { Tabs } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'
import {
  AUXILIARY_CATEGORY_OPTIONS,
  type AuxiliaryCategory,
} from '../../../shared/subjects/auxiliaryCategories.ts'

export interface CategoryTabsProps {
  value: AuxiliaryCategory
  onValueChange: (value: AuxiliaryCategory) => void
  /**
   * Goes into the panel whatever the category is, so the caller has to pass content that fits
   * `value`.
   */
  children: ReactNode
}

/** The auxiliary categories in a column, and beside them what belongs to the chosen one. */
export function CategoryTabs({ value, onValueChange, children }: CategoryTabsProps) {
  // The panel takes the current value as its own, so it is the open one for each category. With
  // `activateOnFocus` the arrow keys choose a category as they reach it, without Enter.
  return (
    <Tabs.Root
      orientation="vertical"
      value={value}
      onValueChange={onValueChange}
      className="flex min-h-0 flex-1 gap-4"
    >
      <Tabs.List
        aria-label="辅助账分类"
        activateOnFocus
        className="flex w-[140px] shrink-0 flex-col gap-1 overflow-y-auto rounded-panel border border-line bg-ground p-1.5 wide:w-[168px]"
      >
        {AUXILIARY_CATEGORY_OPTIONS.map((category) => (
          <Tabs.Tab
            key={category.value}
            value={category.value}
            className={
              'h-9 shrink-0 rounded-control border border-transparent px-3 text-left text-muted transition-colors select-none ' +
              'hover:text-ink focus-ring data-active:bg-picked data-active:font-semibold data-active:text-accent'
            }
          >
            {category.label}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      <Tabs.Panel
        value={value}
        tabIndex={-1}
        className="flex min-h-0 min-w-0 flex-1 flex-col gap-3 outline-none"
      >
        {children}
      </Tabs.Panel>
    </Tabs.Root>
  )
}
