import { Dialog } from '@base-ui/react/dialog'
import { type ReactNode, type RefObject, useContext, useRef } from 'react'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { panelId } from '../../state/workspace/workspaceIds.ts'
import { WorkspaceTab } from '../../state/workspace/workspaceTab.ts'
import { classes } from '../classes.ts'
import { focusAtOnce, hasFocusMovedOn } from './keyboard.ts'
import { Shade } from './Shade.tsx'

export interface DialogPanelProps {
  title: ReactNode
  /** What is asked or told, read out with the title. */
  description?: ReactNode
  /** Small commands beside the title, such as a button "关闭". */
  actions?: ReactNode
  /** The buttons; the one that the user came for stands last. */
  footer?: ReactNode
  /** `full` leaves a margin of 24 px around it. */
  size?: 'small' | 'medium' | 'large' | 'full'
  /** Gets the focus when the dialog opens; by default its first control. */
  initialFocus?: RefObject<HTMLElement | null>
  /** Names who gets the focus after it; null and by default whoever had it before. */
  finalFocus?: () => HTMLElement | null
  /** Blurs the page beneath, whose figures would distract from those in the dialog. */
  blursPage?: boolean
  className?: string
  children?: ReactNode
}

/** What one sees of a dialog: the shade, the sheet, its title and its buttons. Stands inside `Root`. */
export function DialogPanel({
  title,
  description,
  actions,
  footer,
  size = 'medium',
  initialFocus,
  finalFocus,
  blursPage = false,
  className,
  children,
}: DialogPanelProps) {
  const tabId = useContext(WorkspaceTab)
  const popup = useRef<HTMLDivElement>(null)
  return (
    <Dialog.Portal>
      <Shade
        className={classes(
          'z-40 transition-opacity data-starting-style:opacity-0',
          blursPage && 'backdrop-blur-xs',
        )}
      />
      <Dialog.Popup
        ref={popup}
        initialFocus={() => focusAtOnce(popup.current, initialFocus?.current)}
        finalFocus={() =>
          !hasFocusMovedOn(popup.current) && (findFocusElsewhere(tabId) ?? finalFocus?.() ?? true)
        }
        className={classes(
          // Margins, unlike a shift by half its size, put it on whole pixels: its text stays sharp in every window.
          'fixed inset-0 z-40 m-auto flex max-h-[calc(100vh-48px)] max-w-[calc(100vw-48px)] flex-col',
          'rounded-dialog bg-sheet shadow-dialog outline-none transition-opacity',
          'data-starting-style:opacity-0',
          SIZES[size],
          className,
        )}
      >
        <header className={classes('shrink-0 px-6 pt-5', Boolean(actions) && 'pr-28')}>
          <Dialog.Title className="text-title font-semibold">{title}</Dialog.Title>
          {description && (
            <Dialog.Description className="mt-1 text-muted" render={<div />}>
              {description}
            </Dialog.Description>
          )}
        </header>
        {children && (
          <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-6 pt-3.5 pb-1">
            {children}
          </div>
        )}
        <footer className="flex shrink-0 justify-end gap-2 px-6 pt-4 pb-4">{footer}</footer>
        {/* Last in the order of Tab: the dialog opens with the focus on its content. */}
        {actions && <div className="absolute top-5 right-6 flex gap-2">{actions}</div>}
      </Dialog.Popup>
    </Dialog.Portal>
  )
}

/** A dialog that closes because its page has made way for another leaves the focus to that one. */
function findFocusElsewhere(tabId: string | null): HTMLElement | null {
  const { activeTabId } = useUIStore.getState()
  return tabId === null || activeTabId === null || activeTabId === tabId
    ? null
    : document.getElementById(panelId(activeTabId))
}

const SIZES = {
  small: 'h-fit w-[420px]',
  medium: 'h-fit w-[480px]',
  large: 'h-fit w-[760px]',
  full: 'h-[calc(100vh-48px)] w-[calc(100vw-48px)]',
}
