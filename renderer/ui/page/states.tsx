import { LoaderCircle } from 'lucide-react'
import type { ReactNode } from 'react'
import { classes } from '../classes.ts'
import { useLate } from '../useLate.ts'

/** An empty place says what would fill it. */
export function EmptyState({
  action,
  className,
  children = '暂无数据',
}: {
  action?: ReactNode
  className?: string
  children?: ReactNode
}) {
  return (
    <div
      className={classes(
        'flex flex-col items-center justify-center gap-3 p-7 text-center text-faint',
        className,
      )}
    >
      <p>{children}</p>
      {action}
    </div>
  )
}

/** Work that has lasted a moment, in the place where its result will stand. */
export function BusyState({
  className,
  children = '正在加载…',
}: {
  className?: string
  children?: ReactNode
}) {
  const late = useLate(true)
  return (
    <div
      role="status"
      className={classes('flex items-center justify-center gap-2 p-7 text-muted', className)}
    >
      {late && (
        <>
          <LoaderCircle size={16} className="animate-spin" aria-hidden />
          {children}
        </>
      )}
    </div>
  )
}
