/*
 * Offers the same list of actions in two ways: below a button, or at the pointer after a right
 * click. Both hand their items to `Items`, which draws the lines and calls `onSelect`. The
 * button's menu leaves opening and closing to Base UI, while the context menu keeps its own open
 * state, because it must also close when the window changes.
 */
import { ContextMenu } from '@base-ui/react/context-menu'
import { Menu } from '@base-ui/react/menu'
import { ChevronDown, type LucideIcon } from 'lucide-react'
import { type ReactElement, type ReactNode, useEffect, useState } from 'react'
import { Button, type ButtonProps } from './Button.tsx'
import { classes, POPUP_CLASSES, POPUP_ITEM_CLASSES } from './classes.ts'

export interface MenuItem {
  /**
   * Also the React key of the line, so it must be unique within its menu.
   */
  label: string
  icon?: LucideIcon
  disabled?: boolean
  /** The action destroys something, and is shown in red. */
  danger?: boolean
  onSelect: () => void
}

/** A button that opens a list of actions. */
export function MenuButton({ items, ...button }: ButtonProps & { items: readonly MenuItem[] }) {
  // The caller's properties come after the defaults and can replace the arrow or its place.
  return (
    <Menu.Root>
      <Menu.Trigger render={<Button icon={ChevronDown} iconAtEnd {...button} />} />
      <Menu.Portal>
        <Menu.Positioner className="z-50 outline-none" sideOffset={4} align="start">
          <Menu.Popup className={classes(POPUP_CLASSES, 'min-w-[180px]')}>
            <Items items={items} />
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  )
}

export interface ContextMenuAreaProps {
  /** Called for every right click. No items, no menu. */
  itemsAt: (target: Element) => readonly MenuItem[]
  /** The element that takes the right clicks. */
  render: ReactElement
  children: ReactNode
}

/** A menu at the pointer for whatever lies under it. */
export function ContextMenuArea({ itemsAt, render, children }: ContextMenuAreaProps) {
  // Filled at the right click and kept until another one finds items, so the popup has its lines
  // for as long as it is drawn.
  const [items, setItems] = useState<readonly MenuItem[]>([])
  const [isOpen, setOpen] = useState(false)

  // What it was opened on may no longer lie under it.
  useEffect(() => {
    // The window is listened to only while the menu is open.
    if (!isOpen) return
    // One signal takes both listeners off again when the menu closes or the area unmounts.
    const listening = new AbortController()
    for (const change of ['blur', 'resize']) {
      window.addEventListener(change, () => setOpen(false), { signal: listening.signal })
    }
    return () => listening.abort()
  }, [isOpen])

  return (
    <ContextMenu.Root open={isOpen} onOpenChange={setOpen}>
      <ContextMenu.Trigger
        render={render}
        onContextMenu={(event) => {
          // The target is the innermost element under the pointer, not the trigger, so `itemsAt`
          // has to look upwards from it for the row or tab it wants. With an empty answer Base
          // UI's own handler is held back and no menu opens.
          const found = itemsAt(event.target as Element)
          if (found.length > 0) setItems(found)
          else event.preventBaseUIHandler()
        }}
      >
        {children}
      </ContextMenu.Trigger>
      <ContextMenu.Portal>
        <ContextMenu.Positioner className="z-50 outline-none">
          <ContextMenu.Popup className={classes(POPUP_CLASSES, 'min-w-[180px]')}>
            <Items items={items} />
          </ContextMenu.Popup>
        </ContextMenu.Positioner>
      </ContextMenu.Portal>
    </ContextMenu.Root>
  )
}

/**
 * A dangerous action that is disabled doesn't get the red, which leaves it the faint colour of the
 * other disabled lines.
 */
function Items({ items }: { items: readonly MenuItem[] }) {
  return items.map(({ label, icon: Icon, disabled, danger, onSelect }) => (
    <Menu.Item
      key={label}
      disabled={disabled}
      onClick={onSelect}
      className={classes(POPUP_ITEM_CLASSES, danger && !disabled && 'text-bad')}
    >
      {Icon && <Icon size={16} aria-hidden />}
      {label}
    </Menu.Item>
  ))
}
