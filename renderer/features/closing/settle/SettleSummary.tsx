/*
 * Lays out a carry-forward preview as two groups of facts with notices below them. The amount and
 * the execution state are worded by settleTexts, the rest is read straight from the preview. The
 * notices for a blocked run, for nothing to carry and for drafts that would be replaced are
 * decided separately, so more than one can show.
 */
import type { CarryForwardPreview } from '../../../../shared/contracts/requests/carryForward.ts'
import { Notice } from '../../../ui/index.ts'
import { Fact, Facts } from '../Facts.tsx'
import { formatTotalAmount, getExecutionState } from './settleTexts.ts'

interface SettleSummaryProps {
  ledgerName: string
  /**
   * The figures come from here but the wording of the scope from includesUnposted, so just after
   * the box is ticked the words can be ahead of the figures.
   */
  preview: CarryForwardPreview
  /** As the box is ticked now; the preview follows. */
  includesUnposted: boolean
}

/** What would be carried, and what stands in its way. */
export function SettleSummary({ ledgerName, preview, includesUnposted }: SettleSummaryProps) {
  // The warning about drafts needs both canExecute and at least one draft. With two drafts and
  // canExecute true it names 2; with canExecute false it is left out, since no run would delete
  // them.
  const { required, canExecute, blockedReason, draftVoucherIds } = preview
  return (
    <div className="flex shrink-0 flex-col gap-2">
      <div className="grid grid-cols-[5fr_4fr] gap-3">
        <Facts className="grid-cols-[auto_auto]">
          <Fact label="当前账套：" className="col-span-2">
            {ledgerName}
          </Fact>
          <Fact label="会计期间：">{preview.period}</Fact>
          <Fact label="结转凭证日期：">{preview.voucherDate}</Fact>
          <Fact label="凭证摘要/字：">{`${preview.summary} / ${preview.voucherWord}`}</Fact>
          <Fact label="结转范围：">{includesUnposted ? '全部状态凭证' : '仅已记账凭证'}</Fact>
        </Facts>
        <Facts className="grid-cols-2">
          <Fact label="是否需要结转：">{required ? '需要' : '无需'}</Fact>
          <Fact label="预览分录数：">{preview.entries.length}</Fact>
          <Fact label="结转金额：" className="col-span-2">
            {formatTotalAmount(preview)}
          </Fact>
          <Fact label="执行状态：" className="col-span-2">
            {getExecutionState(preview)}
          </Fact>
        </Facts>
      </div>
      {blockedReason && <Notice tone="bad">{blockedReason}</Notice>}
      {!required && (
        <Notice tone="neutral">
          {includesUnposted
            ? '当前期间全部状态凭证中无可结转的损益金额。'
            : '当前期间已记账凭证中无可结转的损益金额，可直接进行期间结账。'}
        </Notice>
      )}
      {canExecute && draftVoucherIds.length > 0 && (
        <Notice tone="waiting">
          {`当前期间存在 ${draftVoucherIds.length} 张未审核损益结转凭证，再次执行时将自动删除旧草稿并按当前所选范围重建。`}
        </Notice>
      )}
    </div>
  )
}
