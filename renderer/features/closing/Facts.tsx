/*
 * Lays out short label-and-value lines in a bordered panel.
 */
import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../../ui/index.ts'

/** A panel of short statements. */
export function Facts({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      {...rest}
      className={classes(
        'grid min-w-0 content-start gap-x-5 gap-y-1 rounded-panel border border-line bg-ground px-4 py-2.5',
        className,
      )}
    />
  )
}

export function Fact({
  label,
  className,
  children,
}: {
  label: string
  className?: string
  children: ReactNode
}) {
  // A line too long for its place is cut off, and the title then shows the value in full. Only a
  // plain string can serve as a title; elements, such as coloured text, get none.
  return (
    <p className={classes('truncate', className)} title={typeof children === 'string' ? children : undefined}>
      <span className="text-muted">{label}</span>
      <span className="font-semibold">{children}</span>
    </p>
  )
}
