import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../classes.ts'

/** The sheet of a workspace page. Its last child may take the height that is left (`min-h-0 flex-1`). */
export function Page({ className, ...rest }: ComponentProps<'section'>) {
  return (
    <section
      {...rest}
      className={classes(
        'flex h-full flex-col gap-3 overflow-auto px-4 py-3.5 wide:px-5 wide:py-4',
        className,
      )}
    />
  )
}

export interface PageHeadProps {
  title: ReactNode
  /** A short line above the title. */
  caption?: ReactNode
  /** What the page is for, in one line below the title. */
  note?: ReactNode
  /** A badge beside the title. */
  badge?: ReactNode
  /** The buttons of the page; the one that the user came for stands last. */
  actions?: ReactNode
}

export function PageHead({ title, caption, note, badge, actions }: PageHeadProps) {
  return (
    <header className="flex shrink-0 items-start justify-between gap-4">
      <div className="min-w-0">
        {caption && <p className="text-note text-muted">{caption}</p>}
        {/* As high as a button: title and buttons keep their places from page to page, with a note or without. */}
        <div className="flex h-8 items-center gap-2">
          <h2 className="truncate text-title font-semibold">{title}</h2>
          {badge}
        </div>
        {note && <p className="-mt-0.5 text-note text-muted">{note}</p>}
      </div>
      {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
    </header>
  )
}

/** A line of filters or buttons. */
export function Toolbar({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div {...rest} className={classes('flex shrink-0 flex-wrap items-center gap-x-2 gap-y-2', className)} />
  )
}

/** A framed part of a page with its own heading. */
export function Panel({
  title,
  actions,
  className,
  children,
}: {
  title?: ReactNode
  actions?: ReactNode
  className?: string
  children: ReactNode
}) {
  return (
    <section className={classes('rounded-panel border border-line bg-sheet p-4', className)}>
      {(title || actions) && (
        <header className="mb-3 flex min-h-5 items-center justify-between gap-3">
          <h3 className="font-semibold">{title}</h3>
          {actions && <div className="flex items-center gap-2">{actions}</div>}
        </header>
      )}
      {children}
    </section>
  )
}
