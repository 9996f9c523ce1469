/*
 * Building blocks for a table whose head stays in sight while its frame scrolls. The components
 * spread a caller's props onto their element before they set the class name, so the caller's
 * classes join the shared ones and don't replace them. The class strings and `rowClasses` are
 * exported as well, so a table built without these components can look the same.
 */
import type { ComponentProps } from 'react'
import { classes } from '../classes.ts'

export type Align = 'left' | 'right' | 'center'
export type RowTone = 'plain' | 'subtotal' | 'total' | 'deleted'

/** A framed table that scrolls inside its frame and keeps its head in sight. For more than some hundred rows: `DataTable`. */
export function Table({ className, children, ...rest }: ComponentProps<'table'>) {
  // `className` shapes the outer frame, while all other props, such as `aria-label`, land on the
  // inner table.
  return (
    <div className={classes(TABLE_FRAME_CLASSES, className)}>
      <table {...rest} className={TABLE_CLASSES}>
        {children}
      </table>
    </div>
  )
}

export function HeadCell({ align = 'left', className, ...rest }: ComponentProps<'th'> & { align?: Align }) {
  return <th scope="col" {...rest} className={classes(HEAD_CELL_CLASSES, ALIGN_CLASSES[align], className)} />
}

export function Row({
  tone = 'plain',
  picked = false,
  className,
  ...rest
}: ComponentProps<'tr'> & { tone?: RowTone; picked?: boolean }) {
  // `undefined` leaves the attribute out of a row that isn't picked, where `false` would write
  // `aria-selected="false"`.
  return (
    <tr
      {...rest}
      aria-selected={picked || undefined}
      className={classes(rowClasses(tone, picked), className)}
    />
  )
}

export function Cell({ align = 'left', className, ...rest }: ComponentProps<'td'> & { align?: Align }) {
  return <td {...rest} className={classes(CELL_CLASSES, ALIGN_CLASSES[align], className)} />
}

export function rowClasses(tone: RowTone, picked: boolean): string {
  // The `!` makes the picked background win over the background and hover colour of the tone,
  // whose other classes stay.
  return picked ? `${ROW_TONES[tone]} bg-picked!` : ROW_TONES[tone]
}

export const TABLE_FRAME_CLASSES =
  'min-h-0 overflow-auto rounded-panel border border-edge bg-sheet focus-ring'
/**
 * Collapsed borders don't travel with sticky cells, so the borders are kept separate with no space
 * between them.
 */
export const TABLE_CLASSES = 'w-full border-separate border-spacing-0 text-body outline-none'
export const HEAD_CELL_CLASSES =
  'sticky top-0 z-10 h-8 border-b border-edge bg-ground px-2.5 font-semibold whitespace-nowrap text-muted'
export const CELL_CLASSES = 'h-8 border-b border-line px-2.5'
export const ALIGN_CLASSES: Record<Align, string> = {
  left: 'text-left',
  right: 'text-right',
  center: 'text-center',
}

const ROW_TONES: Record<RowTone, string> = {
  plain: 'hover:bg-hover',
  subtotal: 'bg-subtotal font-semibold',
  total: 'bg-total font-semibold',
  deleted: 'bg-bad-weak/50 text-muted',
}
