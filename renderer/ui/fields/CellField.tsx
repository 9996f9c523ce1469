import type { ComponentProps } from 'react'
import { CELL_FIELD_CLASSES, classes } from '../classes.ts'

/** A field that fills its cell in a ruled grid. */
export function CellField({ className, ...rest }: ComponentProps<'input'>) {
  return (
    <input
      type="text"
      spellCheck={false}
      autoComplete="off"
      {...rest}
      className={classes(CELL_FIELD_CLASSES, className)}
    />
  )
}
