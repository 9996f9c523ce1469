/*
 * Lists the details of one package as pairs of label and value. The dialog has no state of its
 * own: it is open as long as there is a detail, and closing asks the owner to clear it. Labels
 * serve as keys, so they must differ within one package.
 */
import { Button, DialogPanel, Root } from '../../ui/index.ts'
import type { PackageDetail } from './packageTexts.ts'

export function PackageDetailDialog({
  detail,
  onClose,
}: {
  detail: PackageDetail | null
  onClose: () => void
}) {
  const close = <Button onClick={onClose}>关闭</Button>
  return (
    <Root open={detail !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogPanel
        title={<span className="wrap-anywhere">{detail?.title}</span>}
        description="包件详细信息"
        size="large"
        className="w-[840px]!"
        actions={close}
        footer={close}
      >
        <dl className="grid grid-cols-2 gap-2">
          {detail?.rows.map(([label, value]) => (
            <div key={label} className="rounded-control bg-ground px-3 py-1.5">
              <dt className="text-note text-muted">{label}</dt>
              <dd className="wrap-anywhere select-text">{value}</dd>
            </div>
          ))}
        </dl>
      </DialogPanel>
    </Root>
  )
}
