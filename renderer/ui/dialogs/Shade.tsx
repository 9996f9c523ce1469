import { Dialog } from '@base-ui/react/dialog'
import { classes } from '../classes.ts'

/** Dims what lies below a dialog. A press on it leaves the focus in the dialog. */
export function Shade({ className }: { className: string }) {
  return (
    <Dialog.Backdrop
      onMouseDown={(event) => event.preventDefault()}
      className={classes('fixed inset-0 bg-shade data-closed:pointer-events-none', className)}
    />
  )
}
