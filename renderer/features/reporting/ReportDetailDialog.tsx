import { type ReactNode, useRef } from 'react'
import type { ReportSnapshotDetail } from '../../../shared/contracts/requests/report.ts'
import type { ReportRenderOptions } from '../../../shared/reporting/reportTablePresentation.ts'
import { Button, DialogPanel, Root } from '../../ui/index.ts'
import { ReportSnapshotViewer } from './ReportSnapshotViewer.tsx'

export interface ReportDetailDialogProps {
  open: boolean
  subtitle: string
  detail: ReportSnapshotDetail
  renderOptions?: ReportRenderOptions
  /** These buttons stand before the one that closes the dialog. */
  actions?: ReactNode
  footer?: ReactNode
  onClose: () => void
}

/** A whole statement over the window. */
export function ReportDetailDialog({
  open,
  subtitle,
  detail,
  renderOptions,
  actions,
  footer,
  onClose,
}: ReportDetailDialogProps) {
  const content = useRef<HTMLElement>(null)
  return (
    <Root open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogPanel
        title="报表详情"
        description={subtitle}
        className="max-h-[88vh]! w-[min(1200px,92vw)]!"
        blursPage
        initialFocus={content}
        footer={footer}
        actions={
          <>
            {actions}
            <Button onClick={onClose}>关闭</Button>
          </>
        }
      >
        {/* One place scrolls both ways, by keys too: a table's head and its bar stay in sight. */}
        <section
          ref={content}
          aria-label={detail.report_name}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          tabIndex={0}
          className="min-h-0 overflow-auto outline-none"
        >
          <ReportSnapshotViewer detail={detail} renderOptions={renderOptions} />
        </section>
      </DialogPanel>
    </Root>
  )
}
