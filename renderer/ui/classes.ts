/** Joins the class names that apply. */
export function classes(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}

/** What all controls that hold a value have in common. */
export const FIELD_CLASSES =
  'fills rounded-control border border-edge bg-sheet text-body text-ink transition-[border-color,box-shadow] ' +
  'not-focus-visible:hover:border-faint focus-ring disabled:border-line disabled:bg-ground disabled:text-faint ' +
  '[&:is(input,textarea):read-only]:bg-ground aria-invalid:border-bad'

/** What fills a cell of a ruled grid, and shows by its own frame where the next key goes. */
export const CELL_FIELD_CLASSES =
  'h-full w-full min-w-0 bg-transparent px-2.5 text-ellipsis outline-none focus-visible:relative focus-visible:z-1 ' +
  'focus-visible:bg-sheet focus-visible:shadow-[inset_0_0_0_2px_var(--color-accent)]'

export const SELECT_CLASSES =
  `${FIELD_CLASSES} inline-flex h-8 items-center justify-between gap-2 px-2.5 text-left select-none ` +
  'data-popup-open:border-accent'

/**
 * The frame of everything that opens above the page: menus, lists of choices, calendars. It closes without fading:
 * the kit gives the focus back only when it is gone, and a quick Tab would get lost.
 */
export const POPUP_CLASSES =
  'rounded-panel border border-edge bg-sheet p-1 text-body text-ink shadow-popup outline-none ' +
  'transition-opacity data-starting-style:opacity-0'

/** One line of a menu or of a list of choices. */
export const POPUP_ITEM_CLASSES =
  'flex min-h-8 cursor-default items-center gap-2 rounded-control px-2.5 py-1.5 outline-none select-none ' +
  'data-disabled:text-faint data-highlighted:not-data-disabled:bg-picked'

/** A line that names those below it. */
export const POPUP_HEADING_CLASSES = 'text-note font-semibold text-muted!'
